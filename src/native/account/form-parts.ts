/** What the forms of the profile pages have in common. */
import { element } from '../../kernel/element';

export const field = (id: string): HTMLInputElement => element<HTMLInputElement>(id)!;
export const button = (id: string): HTMLButtonElement => element<HTMLButtonElement>(id)!;
export const typedIn = (id: string): string => field(id).value.trim();

export function empty(...ids: string[]): void {
  for (const id of ids) field(id).value = '';
}

export function write(id: string, text: string): void {
  element(id)!.textContent = text;
}

export function onTap(id: string, run: () => void): void {
  element(id)?.addEventListener('click', event => {
    event.preventDefault();
    run();
  });
}

export type Tell = (text: string, tone?: 'bad' | 'plain' | 'good') => void;

/** A line below the fields that is there only while it says something. */
export function messageLine(id: string): Tell {
  return (text, tone = 'bad') => {
    const line = element(id)!;
    line.textContent = text;
    line.hidden = !text;
    line.dataset['tone'] = tone;
  };
}
