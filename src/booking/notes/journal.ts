/** A note of a possible job, taken in the field. */
export interface BushNote {
  id: string;
  status: 'note' | 'converted';
  created_at: string;
}

// Nobody can take a note yet: the journal is empty.

/** Newest first. */
export const getNotes = async (): Promise<BushNote[]> => [];

/** Answers the notes that are left. */
export const deleteNote = async (_id: string): Promise<BushNote[]> => [];
