/** The text that an address carries in encoded form; as it stands where it isn't encoded well. */
export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
