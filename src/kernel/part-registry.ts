/**
 * How modules of different lists find each other without reading each other's globals:
 * one registers what it offers under a dotted name, others ask for it when they need it.
 */
export interface PartRegistry {
  register(name: string, value: unknown): void;
  /** The part of that name, or null. */
  part<T = unknown>(name: string): T | null;
}

/** Like PartRegistry, for registries that are read through `get` and refuse empty parts. */
export interface PartTable {
  register(name: string, api: unknown): void;
  get<T = unknown>(name: string): T | null;
}

export function createPartRegistry(): PartRegistry {
  const parts = new Map<string, unknown>();
  return {
    register: (name, value) => void parts.set(name, value),
    part: <T>(name: string) => (parts.get(name) ?? null) as T | null,
  };
}

export function createPartTable(): PartTable {
  const parts = new Map<string, unknown>();
  return {
    register(name, api) {
      if (name && api !== null && api !== undefined) parts.set(name, api);
    },
    get: <T>(name: string) => (parts.get(name) ?? null) as T | null,
  };
}
