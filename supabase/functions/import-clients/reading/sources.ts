import type { SentSource } from '../wire.ts';
import { Refusal } from '../../_shared/answer.ts';
import { fileContent, type Model, readableType } from '../../_shared/model.ts';
import type { ClientRecord } from '../records.ts';
import type { Caller } from '../sessions.ts';
import { partsByModel, tableOf } from './byModel.ts';
import { entriesIn, isLooseList } from './entries.ts';
import { meaningsByModel } from './titlesByModel.ts';

/** Twice as many take all the processor time that a function has. */
export const MOST_RECORDS = 5000;
/**
 * A client takes at most some 5 lines and 30 filled cells. So a text above these limits has too many clients, and is
 * refused unread.
 */
const MOST_LINES = 5 * MOST_RECORDS;
const MOST_CELLS = 30 * MOST_RECORDS;
/** The app sends at most 1.5 million characters of text. */
const MOST_CHARACTERS = 2_000_000;

export const isVisual = ({ format }: SentSource): boolean => format === 'image' || format === 'pdf';

/**
 * The records of all sources. Those of texts come first and win, as photos can be misread. If the member agreed, the
 * model reads photos, PDFs, loose lists and the headings of tables. Without a model, photos and PDFs are refused.
 */
export async function readSources(
  sources: SentSource[],
  { country, texts }: Caller,
  model: Model | null,
): Promise<{ records: ClientRecord[]; emptySources: string[] }> {
  const lists = sources.filter((source) => !isVisual(source));
  const ordered = [...lists, ...sources.filter(isVisual)];
  const tooMany = new Refusal('import_too_many_rows', texts.tooManyRows(MOST_RECORDS));
  const text = lists.map(({ data }) => data).join('\n');
  const isOver = (most: number, between: RegExp) => text.split(between, most + 1).length > most;
  const isTooMuch =
    text.length > MOST_CHARACTERS ||
    isOver(MOST_LINES, /[\r\n\f\u2028\u2029]+/) ||
    // Mail programs export a hundred columns for each contact, most of them empty: "","",""
    isOver(MOST_CELLS, /[\r\n\t,;|"]+/);
  if (isTooMuch) throw tooMany;
  const found = await Promise.all(
    ordered.map(async (source) => {
      if (isVisual(source)) return entriesIn(await transcribe(source, texts, model), country);
      const { data } = source;
      if (!model) return entriesIn(data, country);
      if (!isLooseList(data)) return entriesIn(data, country, await meaningsByModel(data, model));
      const parts = await partsByModel(data, model, 1 / lists.length);
      return parts.flatMap((part) => entriesIn(part, country));
    }),
  );
  const bySource = ordered.map(({ label }, i) => found[i]!.map((entry) => ({ ...entry, source: label })));
  const records = bySource.flat().map((entry, i) => ({ ...entry, id: String(i + 1) }));
  if (records.length > MOST_RECORDS) throw tooMany;
  return {
    records,
    emptySources: ordered.filter((_source, i) => !bySource[i]!.length).map(({ label }) => label),
  };
}

/** Throws if the photo or PDF can't be read, so that the member knows that no client in it was imported. */
async function transcribe(
  { data, label }: SentSource,
  texts: Caller['texts'],
  model: Model | null,
): Promise<string> {
  if (!model) throw new Refusal('import_no_reader', texts.noReader);
  const base64 = data.slice(data.indexOf(',') + 1);
  const type = readableType(base64);
  if (!type) throw new Refusal('import_unknown_file', texts.unknownFile(label));
  try {
    const answer = await tableOf(fileContent(base64, type), model);
    // An answer with neither columns nor digits only says why there is no list. It would become a client.
    return /[\t\d]/.test(answer) ? answer : '';
  } catch (error) {
    console.warn('The reading model failed:', String(error));
    throw new Refusal('import_unreadable', texts.unreadable(label));
  }
}
