/** The address as it is joined with a path. */
export const withoutEndSlashes = (address: string): string => address.replace(/\/+$/, '');
