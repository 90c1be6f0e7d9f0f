import {
  MAX_TEMPLATE_LENGTH,
  type MessagePlaceholder,
} from '../../../../supabase/functions/_shared/templates/templateTypes';

/** The selected part of a text, or the caret: then start and end are the same. */
export interface Selection {
  start: number;
  end: number;
}

export const caretAt = (place: number): Selection => ({ start: place, end: place });

/** Replaces the selected text with "{service}", and puts the caret behind it. */
export function insertPlaceholder(text: string, { start, end }: Selection, name: MessagePlaceholder) {
  const inserted = `{${name}}`;
  // The field reports its selection a moment after its text, so the selection can lie behind the text's end.
  const from = Math.min(start, text.length);
  const to = Math.max(from, end);
  const next = `${text.slice(0, from)}${inserted}${text.slice(to)}`.slice(0, MAX_TEMPLATE_LENGTH);
  return { text: next, selection: caretAt(Math.min(from + inserted.length, next.length)) };
}
