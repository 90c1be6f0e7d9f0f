/** Every profile starts in UTC, so UTC means that no zone was chosen. */
export const isUnsetTzid = (tzid?: string | null): boolean =>
  ['', 'UTC', 'Etc/UTC'].includes(tzid?.trim() ?? '');
