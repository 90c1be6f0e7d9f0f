interface Props {
  visitNote: string;
  onVisitNoteChange: (note: string) => void;
  /** What holds for all of the client's visits; null while it isn't known. */
  clientNote: string | null;
  /** Missing where it can only be read. */
  onClientNoteChange?: (note: string) => void;
  clientFirstName?: string;
}

export const JobNotesFields = (_props: Props) => null;
