/*
 * Publishes createChecks on window as create; no checks are created here.
 */
import { createChecks } from '../native-player/accept/checks';

window.LumoraNativePlayerAccept = { create: createChecks };
