import { expect, test } from 'vitest';
import { caretAt, insertPlaceholder } from './placeholders';

const FULL = 'a'.repeat(495);

test.each([
  ['at the caret', 'Hi !', caretAt(3), 'Hi {day}!', 8],
  ['behind a text that has become shorter', 'Hi', { start: 9, end: 12 }, 'Hi{day}', 7],
  ['into a full text, cut to its length', FULL, caretAt(495), `${FULL}{day}`, 500],
  ['beyond the length', `${FULL}bbbbb`, caretAt(500), `${FULL}bbbbb`, 500],
])('a placeholder goes %s', (_case, text, selection, next, caret) => {
  expect(insertPlaceholder(text, selection, 'day')).toEqual({ text: next, selection: caretAt(caret) });
});
