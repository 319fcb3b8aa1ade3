/*
 * Sorts the texts into six kinds of entity, each with its works at hand. buildCatalogue gives the
 * same texts to a builder for each kind, and entity() fills in the fields that a builder leaves
 * out. Ids count within a kind, so finding an entity takes both kind and id. They come from
 * positions in the input: inserting or reordering entries renumbers what follows, while HomePicks
 * holds on to the ids it was given.
 */
import { BOOK_GROUPS, COLLECTIONS, DYNASTIES, GENRE_GROUPS, LISTS, LIVES } from '../../library/shelves';
import type { Text } from './spoken-works';

export type Kind = 'genre' | 'author' | 'type' | 'collection' | 'ancient' | 'list';

/** Something that holds works and has a page of its own. */
export interface Entity {
  kind: Kind;
  id: number;
  name: string;
  intro: string;
  /** Heading in the directory. */
  group: string;
  works: Text[];
  /** Books are of level 2, their sections of level 3. */
  level: number;
  /**
   * A book and its sections point at each other, so JSON.stringify on one of them would throw.
   */
  parent?: Entity;
  children: Entity[];
}

export type Catalogue = Record<Kind, Entity[]>;

export function buildCatalogue(texts: Text[]): Catalogue {
  return {
    genre: genres(texts),
    author: authors(texts),
    type: types(texts),
    collection: collections(texts),
    ancient: books(texts),
    list: LISTS.map((list, index) =>
      entity('list', index + 1, list.name, { intro: list.intro, works: texts.filter(list.holds) }),
    ),
  };
}

function entity(kind: Kind, id: number, name: string, more: Partial<Entity>): Entity {
  return { kind, id, name, intro: '', group: '', works: [], level: 0, children: [], ...more };
}

function genres(texts: Text[]): Entity[] {
  const named = GENRE_GROUPS.flatMap(({ group, genres }) => genres.map(name => ({ group, name })));
  return named.map(({ group, name }, index) =>
    entity('genre', index + 1, name, { group, works: texts.filter(text => text.genre === name) }),
  );
}

/** By dynasty, and within it the most-read first. */
function authors(texts: Text[]): Entity[] {
  const names = [...new Set(texts.map(text => text.author))];
  return names
    .map((name, index) => {
      // Has at least one entry, since the name was taken from the texts; the dynasty of the first
      // stands for the author.
      const works = texts.filter(text => text.author === name);
      return entity('author', index + 1, name, { intro: LIVES[name], group: works[0]!.dynasty, works });
    })
    .sort(
      (a, b) => DYNASTIES.indexOf(a.group) - DYNASTIES.indexOf(b.group) || b.works.length - a.works.length,
    );
}

/** The texts carry some 200 tags, many of them on one poem, or twice in other words: only the common ones. */
function types(texts: Text[]): Entity[] {
  const names = [...new Set(texts.flatMap(text => text.types))];
  // Ids are given before the filter and the sort, so they follow first appearance and can have
  // gaps: a type with 4 texts uses up its number and drops out.
  return names
    .map((name, index) =>
      entity('type', index + 1, name, { works: texts.filter(text => text.types.includes(name)) }),
    )
    .filter(({ works }) => works.length >= 5)
    .sort((a, b) => b.works.length - a.works.length);
}

function collections(texts: Text[]): Entity[] {
  const left = new Set(texts);
  let id = 0;
  return COLLECTIONS.flatMap(({ group, shelves }) =>
    shelves.map(({ name, intro, holds }) => {
      // Shelves take from what is left, so a text that fits two of them goes to the one listed
      // first.
      const works = [...left].filter(holds);
      for (const text of works) left.delete(text);
      return entity('collection', ++id, name, { group, intro, works });
    }),
  );
}

function books(texts: Text[]): Entity[] {
  let id = 0;
  return BOOK_GROUPS.flatMap(({ group, books: shelf }) =>
    shelf.flatMap(({ name, intro }) => {
      const works = texts.filter(text => text.book === name);
      // Books and sections share the counter: a book with two sections takes 1, they take 2 and 3,
      // and the next book gets 4.
      const book = entity('ancient', ++id, name, { group, intro, works, level: 2 });
      const sections = [...new Set(works.map(text => text.section ?? ''))].filter(Boolean);
      book.children = sections.map(section =>
        entity('ancient', ++id, section, {
          group,
          level: 3,
          parent: book,
          works: works.filter(text => text.section === section),
        }),
      );
      // The book must come before its sections, as Library keeps the first entity that holds a
      // work.
      return [book, ...book.children];
    }),
  );
}
