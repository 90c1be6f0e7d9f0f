import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { JobNotesFields } from './JobNotesFields';

const ignore = () => {};

afterEach(cleanup);

test.each([
  ['not known', null, ignore, ['THIS VISIT']],
  ['blank, and not the member’s to write', ' ', undefined, ['THIS VISIT']],
  ['only to be read', 'Gate 12', undefined, ['THIS VISIT']],
  ['blank, to be written', '', ignore, ['THIS VISIT', 'EVERY VISIT']],
])('the client’s standing note: %s', (_case, clientNote, onClientNoteChange, fields) => {
  render(
    <JobNotesFields
      visitNote=""
      onVisitNoteChange={ignore}
      clientNote={clientNote}
      onClientNoteChange={onClientNoteChange}
      clientFirstName="Rae"
    />,
  );
  expect(screen.getAllByRole('textbox').map((field) => field.getAttribute('aria-label'))).toEqual(fields);
  const isShown = fields.length > 1 || !!clientNote?.trim();
  expect(!!screen.queryByText('Shows on every visit for Rae.')).toBe(isShown);
});

test('whoever writes a visit’s note is told that the client may read it', () => {
  render(<JobNotesFields visitNote="Never pays" onVisitNoteChange={ignore} clientNote={null} />);
  screen.getByText(/Shows on invoices/);
});
