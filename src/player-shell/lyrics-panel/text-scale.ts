/**
 * How much larger than the styles say the phone draws its letters, because its user has set it so.
 * Widths in em don't grow with them.
 */
export function textScale(): number {
  const letter = document.createElement('span');
  letter.textContent = '字';
  letter.style.cssText = 'position: fixed; font: 100px sans-serif; visibility: hidden';
  document.body.append(letter);
  const { width } = letter.getBoundingClientRect();
  letter.remove();
  return Math.max(1, width / 100);
}
