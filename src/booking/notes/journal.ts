/** A note of a possible job, taken in the field. */
export interface BushNote {
  id: string;
  status: 'note' | 'converted';
  created_at: string;
}

// Nobody can take a note yet: the journal is empty.

/** Newest first. */
export const getNotes = async (): Promise<BushNote[]> => [];

/** How many still wait to be booked. */
export const countUnbooked = (notes: readonly BushNote[]): number =>
  notes.filter(({ status }) => status !== 'converted').length;

/** Answers the notes that are left. */
export const deleteNote = async (_id: string): Promise<BushNote[]> => [];
