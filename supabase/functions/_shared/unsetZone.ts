/** Computers that hide their time zone report UTC, so UTC means that no zone is known. */
export const isUnsetTzid = (tzid?: string | null): boolean =>
  ['', 'UTC', 'Etc/UTC'].includes(tzid?.trim() ?? '');
