/** Writing the address that an image shows already would load it anew. */
export function paintIcon(icon: HTMLImageElement | null, address: string | undefined): void {
  if (icon && address && icon.getAttribute('src') !== address) icon.src = address;
}
