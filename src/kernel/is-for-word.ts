/** The input method has used the key. Safari tells of the one that ends a word when the word is over. */
export const isForWord = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229;
