// What the app and this function say to each other. The app imports these types too, so the file imports nothing.

export type SourceFormat = 'image' | 'pdf' | 'csv' | 'text';

export interface SentSource {
  format: SourceFormat;
  /** A data URL in Base64 for pictures and PDFs, else the text. The URL says "image/jpeg" for every picture. */
  data: string;
  label: string;
}

export type GroupKind = 'new' | 'update' | 'maybe';

export interface VisitPattern {
  /** 0 is Sunday. */
  weekday: number | null;
  frequency_days: number | null;
}

interface ImportGroupMember extends VisitPattern {
  id: string;
  name: string;
  address: string | null;
}

export interface ExistingClient {
  name: string | null;
  address_text: string | null;
  phone: string | null;
  email: string | null;
  preferred_day_of_week: number | null;
  service_frequency_days: number | null;
}

/** What an update would add to the existing client. */
export interface ImportChanges {
  phone?: string | null;
  add_phones?: string[] | null;
  email?: string | null;
  address_text?: string | null;
  note_line?: string | null;
}

/** The records that seem to be one client. */
export interface ImportGroup extends VisitPattern {
  group_id: string;
  kind: GroupKind;
  name: string;
  /** As the map writes it. */
  formatted_address: string | null;
  /** As the source writes it. */
  address_text: string | null;
  phones: string[];
  email: string | null;
  /** The labels of the sources that name this client. */
  sources: string[];
  /** It isn't certain that the records are one client. */
  check_merge: boolean;
  record_ids: string[];
  members?: ImportGroupMember[];
  no_address: boolean;
  /** Why the group is of this `kind`, and other remarks. The app shows them as they stand. */
  reason: string | null;
  existing_client_id: string | null;
  existing: ExistingClient | null;
  changes: ImportChanges | null;
}

/** "split" adds each record as a client of its own. */
export type GroupAction = 'add' | 'update' | 'split' | 'skip';

/** A missing day or frequency is taken from the records. Null means none. */
export interface ImportDecision extends Partial<VisitPattern> {
  group_id: string;
  action: GroupAction;
}

export type ImportRequest =
  | { action: 'extract'; target_user_id: string; sources: SentSource[] }
  /**
   * With `in_parts`, the app repeats the call until all addresses are looked up, and the last answer has the groups.
   * Older apps leave it out, and get the groups from their only call.
   */
  | { action: 'match'; session_id: string; in_parts?: boolean }
  | { action: 'confirm'; session_id: string; revision: string; decisions: ImportDecision[] }
  | { action: 'undo'; session_id: string };

interface GroupList {
  groups: ImportGroup[];
  /** Changes whenever the groups do. */
  revision: string;
}

export interface MatchedGroups extends GroupList {
  /** "model" when the full check for duplicates ran. */
  match: string;
}

export interface ImportCounts {
  imported: number;
  updated: number;
  skipped: number;
}

/** The answer to each action. All also have `success: true`. */
export interface ImportAnswers {
  /** `empty_sources`: the labels of sources without a client. `addresses_left`: how many the check has to look up. */
  extract: { session_id: string; preview: GroupList; empty_sources: string[]; addresses_left: number };
  match: MatchedGroups | { addresses_left: number };
  confirm: ImportCounts;
  undo: { reverted: number; hard_deleted: number; archived: number; warnings: string[] };
}

/** The fields beside `error` when a confirm is refused for a reason that the app knows. */
export type ConfirmRefusal =
  | ({ code: 'import_groups_changed' } & MatchedGroups)
  | { code: 'import_update_target_gone'; client_id: string }
  | { code: 'import_confirmed_different_selection' };
