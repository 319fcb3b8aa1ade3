import { BEST_LOVED } from '../../library/shelves';
import { splitSentences } from '../speech/sentences';
import { type Cue, timelineOf, toSrt } from '../speech/timeline';
import type { Store } from '../store';
import { buildCatalogue, type Catalogue, type Entity, type Kind } from './catalogue';
import { readLibraryFile, readSpokenWorks, type Text } from './spoken-works';

/** Translation and notes of the best-known works. */
export interface Companion {
  translation: string[];
  intro: string;
  notes: string;
  appreciation: string;
}

interface Counts {
  fav: number;
  like: number;
}

/** Long prose shown sentence by sentence with its meaning, without timed subtitles. */
const SOUND_AND_MEANING = ['师说', '岳阳楼记', '醉翁亭记'];

export class Library {
  readonly catalogue: Catalogue;
  /** The newest first. */
  readonly newest: Text[];
  private readonly byId: Map<number, Text>;
  private readonly timelines = new Map<number, Cue[]>();
  private readonly places = new Map<Text, Partial<Record<Kind, Entity>>>();

  private constructor(
    readonly texts: Text[],
    private readonly companions: Record<string, Companion>,
    private readonly lengths: Record<string, number[]>,
    private readonly counts: Record<number, Counts>,
  ) {
    this.byId = new Map(texts.map(text => [text.id, text]));
    this.catalogue = buildCatalogue(texts);
    this.notePlaces();
    const known = texts.filter(text => this.companion(text.id));
    this.newest = [...known, ...texts.filter(text => !this.companion(text.id))];
  }

  static async load(store: Store): Promise<Library> {
    const [texts, companions, lengths] = await Promise.all([
      readSpokenWorks(),
      readLibraryFile<Record<string, Companion>>('companions.json'),
      readLibraryFile<Record<string, number[]>>('lengths.json'),
    ]);
    return new Library(
      texts,
      companions,
      lengths,
      store.part('counts', () => ({})),
    );
  }

  text(id: number): Text | undefined {
    return this.byId.get(id);
  }

  /** For the sample data, which names works by their titles. */
  titled(title: string): Text {
    const text = this.texts.find(entry => entry.title === title);
    if (!text) throw new Error(`The sample library has no work "${title}"`);
    return text;
  }

  companion(id: number): Companion | undefined {
    return this.companions[id];
  }

  entity(kind: Kind, id: number): Entity | undefined {
    return this.catalogue[kind].find(entity => entity.id === id);
  }

  cues(id: number): Cue[] {
    const known = this.timelines.get(id);
    if (known) return known;
    const text = this.text(id);
    const cues = text ? timelineOf(text, this.lengths[id] ?? []) : [];
    this.timelines.set(id, cues);
    return cues;
  }

  seconds(id: number): number {
    return Math.round((this.cues(id).slice(-1)[0]?.endMs ?? 0) / 1000);
  }

  /** Counters of a work, to be changed in place. */
  countsOf(id: number): Counts {
    return (this.counts[id] ??= firstCounts(id, BEST_LOVED.indexOf(this.text(id)?.title ?? '')));
  }

  /** A work as every list shows it. */
  row(text: Text) {
    const { fav, like } = this.countsOf(text.id);
    const { genre, author, collection, ancient } = this.places.get(text) ?? {};
    return {
      id: text.id,
      title: text.title,
      full_title: text.title,
      artist: text.author,
      genre_name: text.genre,
      parent_name: '',
      rec_text: text.lines[0] ?? '',
      cover_url: `/tu/work/${text.id}.webp`,
      player_cover_url: `/tu/work/${text.id}.webp`,
      duration_label: durationLabel(this.seconds(text.id)),
      fav_count: fav,
      like_count: like,
      cid: genre?.id ?? 0,
      zid: author?.id ?? 0,
      sid: collection?.id ?? 0,
      gid: ancient?.id ?? 0,
      author_name: text.author,
      collection_name: collection?.name ?? '',
      book_name: text.book ?? '',
      dynasty_name: text.dynasty,
    };
  }

  /** The fields that only the lyrics need. */
  lyrics(text: Text) {
    const timed = !SOUND_AND_MEANING.includes(text.title);
    return {
      srt: timed ? toSrt(this.cues(text.id)) : '',
      yuanwen: text.lines.join('\n'),
      yiwen: this.translation(text),
      zhuyintxt: text.pinyin.join('\n'),
      // In the order of the fields: the author's syllables stand before the title's.
      biaotizhuyin: `${text.authorPinyin} ${text.titlePinyin}`,
      dynasty_pinyin: '',
      yinduiyi: timed ? 0 : 1,
    };
  }

  /** In the paragraphs of the text, since sentences find their translation by their place in one. */
  private translation(text: Text): string {
    const sentences = [...(this.companion(text.id)?.translation ?? [])];
    return text.lines
      .map(line => sentences.splice(0, splitSentences(line).length).join(''))
      .join('\n')
      .trim();
  }

  /** Which entity of each kind a work names: the first that holds it, so a book and not its section. */
  private notePlaces(): void {
    for (const entity of Object.values(this.catalogue).flat()) {
      for (const text of entity.works) {
        const places = this.places.get(text) ?? {};
        places[entity.kind] ??= entity;
        this.places.set(text, places);
      }
    }
  }
}

/** `place` is that among the best-loved, below 0 for none. */
const firstCounts = (id: number, place: number): Counts =>
  place < 0
    ? { fav: (id * 7919) % 240, like: (id * 104_729) % 860 }
    : { fav: 1200 - place * 31, like: 3700 - place * 93 };

export function durationLabel(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
