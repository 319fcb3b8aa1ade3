/*
 * Starts the login dialog by calling its installer once at load.
 */
import { installLoginDialog } from '../native/account/login-dialog';

installLoginDialog();
