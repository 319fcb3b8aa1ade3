/*
 * Starts the home directories by calling their installer once at load.
 */
import { installHomeDirectories } from '../home/home-directories';

installHomeDirectories();
