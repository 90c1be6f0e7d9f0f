import type { Row } from '../../../local/rows.ts';
import { dateOf, type Diary, type Page } from './diary';
import { TIMES } from './steps';

/** Visits are booked for so many days ahead. */
const HORIZON = 56;

interface Lists {
  members: (string | null)[];
  houses: (string | null)[];
}

/** Compares the calendar with the diary, whose pages then know their visits. */
export function check(diary: Diary, visits: Row<'jobs'>[], today: number, lists: Lists): void {
  const shown = visits.map((visit) => ({ id: visit.id, words: wordsOf(visit, lists) })).sort(byWords);

  const open = diary.pages.filter(({ state }) => state === 'pending');
  const next = open.findIndex(({ day }) => day >= today);
  const last = open.findLastIndex(({ due }) => due <= today + HORIZON);
  const others = diary.visits().filter((page) => !open.includes(page));
  const due = [...others, ...open.slice(0, Math.max(visits.length - others.length, next + 1, last + 1))];
  const expected = due.map((page) => ({ page, words: inWords(page) })).sort(byWords);

  for (const [place, { page, words }] of expected.entries()) {
    const visit = shown[place];
    if (visit?.words !== words) {
      const found = diary.loose.findIndex(({ own }) => inWords({ ...page, own }) === visit?.words);
      if (found < 0) throw new Error(difference(expected, shown, place));
      page.own = diary.loose.splice(found, 1)[0]!.own;
    }
    page.id = visit!.id;
  }
  if (shown.length > expected.length) throw new Error(difference(expected, shown, expected.length));
  diary.loose = [];
}

const byWords = (one: { words: string }, other: { words: string }) => (one.words < other.words ? -1 : 1);

function difference(expected: { words: string }[], shown: { words: string }[], place: number): string {
  const around = (list: { words: string }[]) =>
    list
      .slice(Math.max(0, place - 2), place + 4)
      .map(({ words }) => `\n    ${words}`)
      .join('');
  return `The diary says${around(expected)}\n  and the calendar${around(shown)}`;
}

function inWords({ day, state, agreed, own }: Page): string {
  const {
    work,
    minutes,
    house,
    member,
    time,
    note = '',
  } = { ...agreed, ...own } as Page['agreed'] & Page['own'];
  return [dateOf(day), state, `$${work.join(' + ')}`, `${minutes} min`, house, member, time, note].join(', ');
}

function wordsOf(visit: Row<'jobs'>, { members, houses }: Lists): string {
  const extras = ((visit.extra_items ?? []) as { price: number }[]).map(({ price }) => price);
  const mowing = visit.price! - extras.reduce((sum, price) => sum + price, 0);
  return [
    visit.scheduled_date,
    visit.status,
    `$${[mowing, ...extras].join(' + ')}`,
    `${visit.duration_minutes} min`,
    houses.indexOf(visit.property_id),
    members.indexOf(visit.assigned_to),
    TIMES.find((time) => time === (visit.fixed_start_time?.slice(0, 5) ?? null)),
    visit.notes ?? '',
  ].join(', ');
}
