import { RestError } from './errors.ts';

/** A column, or a place within its JSON: `meta->address->>city`. */
export interface Field {
  column: string;
  path: JsonStep[];
}

interface JsonStep {
  key: string | number;
  asText: boolean;
}

const PLAIN_NAME = /(?:[\p{L}\p{M}\p{N}_$ ]|-(?!>))+/uy;
const QUOTED = /"(?:[^"\\]|\\.)*"/suy;
const DEEPEST_NESTING = 100;
const JSON_INDEX = /-?\d+(?=->|::|[.,)]|$)/y;

/** Reads a whole text. `what` names it in errors. */
export function readAll<T>(what: string, text: string, read: (reader: Reader) => T): T {
  const reader = new Reader(what, text);
  const found = read(reader);
  reader.end();
  return found;
}

/** Reads a part of the query from left to right, and refuses it where it stops making sense. */
export class Reader {
  private readonly what: string;
  private readonly text: string;
  private at = 0;
  private depth = 0;

  constructor(what: string, text: string) {
    this.what = what;
    this.text = text;
  }

  isNext(token: string): boolean {
    return this.text.startsWith(token, this.at);
  }

  take(token: string): boolean {
    const isNext = this.isNext(token);
    if (isNext) this.at += token.length;
    return isNext;
  }

  /** The pattern must be sticky. */
  match(pattern: RegExp): string | undefined {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.text)?.[0];
    this.at += found?.length ?? 0;
    return found;
  }

  rest(): string {
    const rest = this.text.slice(this.at);
    this.at = this.text.length;
    return rest;
  }

  expect(token: string): void {
    if (!this.take(token)) this.fail(`"${token}"`);
  }

  end(): void {
    if (this.at < this.text.length) this.fail('end of input');
  }

  fail(expected: string): never {
    throw new RestError(
      400,
      'PGRST100',
      `"failed to parse ${this.what} (${this.text})" (line 1, column ${this.at + 1})`,
      `expecting ${expected}`,
    );
  }

  quoted(pattern = QUOTED): string | undefined {
    return this.match(pattern)?.slice(1, -1).replace(/\\(.)/gsu, '$1');
  }

  name(): string {
    return this.quoted() ?? this.match(PLAIN_NAME) ?? this.fail('a name');
  }

  path(): JsonStep[] {
    const path: JsonStep[] = [];
    for (;;) {
      const asText = this.take('->>');
      if (!asText && !this.take('->')) return path;
      const index = this.match(JSON_INDEX);
      path.push({ key: index === undefined ? this.name() : Number(index), asText });
    }
  }

  field(): Field {
    return { column: this.name(), path: this.path() };
  }

  enclosed<T>(content: () => T): T {
    this.expect('(');
    if (++this.depth > DEEPEST_NESTING) this.fail('less nesting');
    const found = content();
    this.expect(')');
    this.depth--;
    return found;
  }

  list<T>(item: () => T): T[] {
    const items = [item()];
    while (this.take(',')) items.push(item());
    return items;
  }
}
