/*
 * Checks that `collectReportPages` gathers all pages of a table in order, and rejects instead of
 * returning a partial or doubtful list.
 */
import { expect, test } from 'vitest';
import { collectReportPages } from './reportData';

/**
 * Padded with zeros, so that ids sort as text in the order of their numbers: "000009" comes before
 * "000010".
 */
const idOf = (number: number) => ({ id: String(number).padStart(6, '0') });

/** A table of so many rows. */
const table = (count: number) => async (afterId: string | null, size: number) =>
  Array.from({ length: Math.min(size, count - Number(afterId ?? 0)) }, (_, place) =>
    idOf(Number(afterId ?? 0) + place + 1),
  );

test('a table is read whole, up to the most rows', async () => {
  // Exactly the most rows still passes; one more, 21, is refused.
  const rows = await collectReportPages(table(20), 10, 20);
  expect(rows).toEqual(Array.from({ length: 20 }, (_, place) => idOf(place + 1)));
  await expect(collectReportPages(table(21), 10, 20)).rejects.toThrow('timesheet_report_too_large');
});

test.each([
  ['a page that begins with the last row again', [[1, 2], [2]], 'timesheet_report_page_order'],
  ['a row that comes twice', [[1, 1]], 'timesheet_report_page_order'],
  ['more rows than were asked for', [[1, 2, 3]], 'timesheet_report_too_large'],
])('it fails on %s', async (_case, pages, failure) => {
  // Each call takes the next page, and an empty one once they have run out.
  const answers = pages.map((page) => page.map(idOf));
  await expect(collectReportPages(async () => answers.shift() ?? [], 2)).rejects.toThrow(failure);
});
