/** The whole number that a value or text begins with, 0 where there is none. */
export const wholeNumber = (value: unknown): number => Number.parseInt(String(value), 10) || 0;
