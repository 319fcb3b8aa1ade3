/*
 * Answers the network status from the phone's own online state.
 */
import type { MakePlugin } from '../context';
import { networkStatus } from '../phone';

export const network: MakePlugin<'Network'> = ({ phone }) => ({
  status: async () => networkStatus(phone.state.online),
});
