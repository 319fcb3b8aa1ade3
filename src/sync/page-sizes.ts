/** Works of the first page and of every further one. */
export const FIRST = 20;
export const CHUNK = 50;
