import { JobNotesFields } from '../../fields/JobNotesFields';
import { clientFirstName } from '../../series/billingSeason';
import { clientNameOf } from '../edit';
import type { JobEditor } from '../useJobEditor';

export function NotesSection({ editor }: { editor: JobEditor }) {
  const { job, edit, change, isBusinessSide, savedClientNote } = editor;
  const name = clientNameOf(job);
  return (
    <JobNotesFields
      visitNote={edit.visitNote}
      onVisitNoteChange={(visitNote) => change({ visitNote })}
      clientNote={edit.clientNote}
      onClientNoteChange={
        isBusinessSide && savedClientNote !== null ? (clientNote) => change({ clientNote }) : undefined
      }
      clientFirstName={name ? clientFirstName(name) : undefined}
    />
  );
}
