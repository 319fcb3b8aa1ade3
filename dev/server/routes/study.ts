/*
 * Answers two GET addresses with the study aids of one work. Both go through the same helper,
 * which refuses an id the library has no text for.
 */
import { Refusal } from '../exchange';
import type { Server } from '../server';

/** What helps to understand a work, beside its text. */
export function studyRoutes({ on, library }: Server): void {
  const extras = (id: number) => {
    if (!library.text(id)) throw new Refusal('作品不存在');
    const { intro = '', notes = '', appreciation = '' } = library.companion(id) ?? {};
    return { success: true, jianjie: intro, zhushi: notes, jianxi: '', shangxi: appreciation };
  };

  on.get('api/work-extras.php', ({ query }) => ({ ...extras(query.number('id')), vtlshuo: '' }));

  on.get('api/get-doc-export.php', ({ query }) => {
    const id = query.number('id');
    const found = extras(id);
    // The `!` holds because `extras` has already thrown for an unknown id.
    const { yiwen, yinduiyi } = library.lyrics(library.text(id)!);
    return { ...found, yiwen, yinduiyi };
  });
}
