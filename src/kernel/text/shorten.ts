/** The beginning of a text, never ending in half an emoji. */
export const firstUnits = (text: string, length: number) =>
  text.slice(0, length).replace(/[\ud800-\udbff]$/, '');

export const shorten = (text: string, length: number) =>
  text.length > length ? `${firstUnits(text, length)}...` : text;
