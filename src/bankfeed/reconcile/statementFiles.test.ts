/*
 * Checks how an uploaded file is classified, how far a photo is shrunk and how the server's
 * account of a reading is cleaned before it decides on preselection.
 */
import { expect, test } from 'vitest';
import { blocksPreselect, kindOf, photoResize, readFileInfo } from './statementFiles';

// A PDF type wins over an image name. The Excel type says nothing by itself, so the file's ending
// decides between 'csv' and 'unknown'.
test.each([
  ['Statement.PDF', undefined, 'pdf'],
  ['scan.png', 'application/pdf', 'pdf'],
  ['IMG_1', 'image/heic', 'image'],
  ['lines.csv', 'application/vnd.ms-excel', 'csv'],
  [undefined, 'text/comma-separated-values', 'csv'],
  ['export.xls', 'application/vnd.ms-excel', 'unknown'],
])('a file %s of type %s is %s', (name, mimeType, expected) => {
  expect(kindOf({ name, mimeType })).toBe(expected);
});

// The side that must shrink more is set: 20000 high needs a factor of 0.395, so the height becomes
// 7900. At 4400 x 15800 both factors are 0.5 and the width is used.
test.each([
  [4000, 3000, { width: 2200 }],
  [1080, 20000, { height: 7900 }],
  [4400, 15800, { width: 2200 }],
  [2200, 7900, null],
  [0, 9000, null],
])('a photo of %i x %i is scaled to %j', (width, height, expected) => {
  expect(photoResize(width, height)).toEqual(expected);
});

/**
 * The payer is trimmed before it is cut to 120 characters, and 2.7 lines round down to 2.
 */
const remittance = { payer: ` ${'x'.repeat(200)}`, reference: '  ', lines: 2.7, futureDated: 'yes' };

test('takes only what it knows of a reading', () => {
  const read = { kind: 'pdf', check: 'verified', skipped: '3', document: 'remittance' };
  expect(readFileInfo({ ...read, remittance })).toMatchObject({
    skipped: 0,
    periodStart: null,
    remittance: { payer: 'x'.repeat(120), reference: null, lines: 2, numbered: 0, futureDated: false },
  });
  // Without the details of a remittance, the document counts as a statement.
  expect(readFileInfo(read)).toMatchObject({ document: 'statement', remittance: null });
  expect(readFileInfo({ ...read, check: 'fine' })).toBeNull();
  expect(readFileInfo(undefined)).toBeNull();
});

test.each([
  ['a CSV', undefined, false],
  ['a verified statement', { check: 'verified' }, false],
  ['an unverified one', { check: 'unverified' }, true],
  [
    'an advice for a later day',
    { check: 'verified', document: 'remittance', remittance: { futureDated: true } },
    true,
  ],
])('%s leaves all ticks to the owner: %s', (_case, read, expected) => {
  expect(blocksPreselect(readFileInfo(read && { kind: 'pdf', ...read }))).toBe(expected);
});
