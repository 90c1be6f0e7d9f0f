type Formatter = Intl.DateTimeFormat;
type Options = Intl.DateTimeFormatOptions;
type Part = Intl.DateTimeFormatPart;
type Split = Formatter['formatToParts'];
export type Constructor = typeof Intl.DateTimeFormat;

/** The arguments of each formatter. Where parts are missing, `resolvedOptions` may be incomplete too. */
export type Memory = WeakMap<Formatter, { locales?: Intl.LocalesArgument; options: Options }>;

const DATE_AND_TIME = ['year', 'month', 'day', 'weekday', 'hour', 'minute', 'second'] as const;
const FIELDS = ['era', ...DATE_AND_TIME, 'timeZoneName'] as const;
type Field = (typeof FIELDS)[number] | 'dayPeriod';

const MOST_FORMATTERS = 300;
const MOST_RESULTS = 50;

interface FormatterRecord {
  options: Options;
  locale?: string;
  fields: Field[];
  /** By instant. */
  results: Map<number, Part[]>;
}

/** `formatToParts` with a part for each field that the formatter was asked for. */
export function repairedSplit(platform: Constructor, split: Split | undefined, memory: Memory): Split {
  const records = new WeakMap<Formatter, FormatterRecord>();
  const formatters = new Map<string, Formatter>();

  function recordOf(formatter: Formatter): FormatterRecord {
    const record = records.get(formatter) ?? describe(formatter, memory);
    records.set(formatter, record);
    return record;
  }

  function formatterFor(locale: string | undefined, options: Options): Formatter {
    const key = JSON.stringify([locale, options]);
    const known = formatters.get(key);
    if (known) return known;
    const formatter = new platform(locale, options);
    if (formatters.size > MOST_FORMATTERS) formatters.clear();
    formatters.set(key, formatter);
    return formatter;
  }

  return function formatToParts(this: Formatter, date) {
    let parts: Part[] | undefined;
    try {
      parts = split?.call(this, date);
    } catch {
      // The parts are found in the formatted text instead.
    }
    const at = date === undefined ? Date.now() : date;
    try {
      const { options, locale, fields, results } = recordOf(this);
      const missing = fields.filter((field) => !parts?.some(({ type }) => type === field));
      if (parts && missing.length === 0) return parts;

      const known = date === undefined ? undefined : results.get(Number(date));
      if (known) return known;
      const write = (wanted: Options) => formatterFor(locale, wanted).format(at);
      const found = missing.map((type) => ({ type, value: textOf(type, options, write) }));
      const repaired = merge(
        this.format(at),
        parts ?? [],
        found.filter(({ value }) => value),
      );
      if (date !== undefined) {
        if (results.size > MOST_RESULTS) results.clear();
        results.set(Number(date), repaired);
      }
      return repaired;
    } catch {
      return parts ?? [{ type: 'literal', value: this.format(at) }];
    }
  };
}

function describe(formatter: Formatter, memory: Memory): FormatterRecord {
  const made = memory.get(formatter);
  const resolved = formatter.resolvedOptions();
  const told = Object.entries(resolved).filter(([, value]) => value !== undefined);
  const options: Options = { ...made?.options, ...Object.fromEntries(told) };

  // `resolvedOptions` can name a field that nobody asked for, such as a day for "mayo de 2026".
  const asked = made && DATE_AND_TIME.some((field) => made.options[field]) ? made.options : options;
  const fields: Field[] = FIELDS.filter((field) => asked[field]);
  const hasDayPeriod = options.hour12 || options.hourCycle === 'h11' || options.hourCycle === 'h12';
  if (options.hour && hasDayPeriod) fields.push('dayPeriod');
  const locale = resolved.locale || [made?.locales].flat()[0]?.toString();
  return { options, locale, fields, results: new Map() };
}

/** The text of one field. Formats the date with this field alone, or with as few others as possible. */
function textOf(field: Field, options: Options, format: (wanted: Options) => string): string {
  const { timeZone, calendar, numberingSystem, hourCycle, hour12 } = options;
  const write = (wanted: Options) => format({ timeZone, calendar, numberingSystem, ...wanted });
  const clock: Options = hourCycle ? { hourCycle } : { hour12 };

  switch (field) {
    case 'dayPeriod':
      return write({ hour: 'numeric', hourCycle: hourCycle === 'h11' ? 'h11' : 'h12' })
        .replace(/[\d\s]+/g, ' ')
        .trim();
    // Keeps the full stops of "d. C.", and removes those next to digits.
    case 'era':
      return write({ era: options.era, year: 'numeric' })
        .replace(/[\s,./-]*\d[\d\s,./-]*/g, ' ')
        .trim();
    case 'timeZoneName': {
      const hour = write({ hour: 'numeric', ...clock });
      const withZone = write({ hour: 'numeric', ...clock, timeZoneName: options.timeZoneName });
      return withZone.startsWith(hour) ? withZone.slice(hour.length).trim() : '';
    }
    case 'hour':
      // In British English, an hour alone is written "01", but with minutes it is "1:30".
      return digitsOf(write({ hour: options.hour, minute: options.minute, ...clock }));
    case 'minute':
    case 'second': {
      // A lone minute or second gets one digit, even if two were asked for.
      const text = digitsOf(write({ [field]: options[field] }));
      return options[field] === '2-digit' ? text.padStart(2, '0') : text;
    }
    case 'year':
    case 'month':
    case 'day':
    case 'weekday':
      return write({ [field]: options[field] }).trim();
  }
}

const digitsOf = (text: string) => /\d+/.exec(text)?.[0] ?? text.trim();

interface Span {
  type: Part['type'];
  start: number;
  end: number;
}

/** A text with plain spaces: `format` and `formatToParts` can differ in the kind of white space. */
const plain = (text: string) => text.replace(/\s/g, ' ');

/** Finds the missing fields in the formatted text. The text between fields becomes literals. */
function merge(formatted: string, parts: Part[], missing: Part[]): Part[] {
  const spans: Span[] = [];
  const isTaken = (start: number, end: number) => spans.some((span) => start < span.end && end > span.start);

  let text = parts.map(({ value }) => value).join('');
  let wanted = missing;
  if (plain(text) === plain(formatted)) {
    let start = 0;
    for (const { type, value } of parts) {
      const end = start + value.length;
      if (type !== 'literal') spans.push({ type, start, end });
      start = end;
    }
  } else {
    // The known parts don't make up the whole text, so their places in it have to be found too.
    text = formatted;
    wanted = [...parts.filter(({ type }) => type !== 'literal'), ...missing];
  }

  const unfound: Part[] = [];
  // The longest first, or the day "2" would be found in "2026".
  for (const part of [...wanted].sort((a, b) => b.value.length - a.value.length)) {
    const find = (from: number) => plain(text).indexOf(plain(part.value), from);
    const { length } = part.value;
    let start = find(0);
    while (start >= 0 && isTaken(start, start + length)) start = find(start + 1);
    if (start < 0) unfound.push(part);
    else spans.push({ type: part.type, start, end: start + length });
  }

  const merged: Part[] = [];
  const add = (type: Part['type'], start: number, end: number) => {
    if (end > start) merged.push({ type, value: text.slice(start, end) });
  };
  let done = 0;
  for (const { type, start, end } of spans.sort((a, b) => a.start - b.start)) {
    add('literal', done, start);
    add(type, start, end);
    done = end;
  }
  add('literal', done, text.length);
  return [...merged, ...unfound];
}
