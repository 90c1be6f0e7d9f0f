/** Something on this machine that its user can mend: the message says what is wrong and the way out. */
export class Trouble extends Error {}

const FULL_DISK = /ENOSPC|No space left on device/;

/** What to show of an error that ended a command: a sentence where we know the way out, else all of it. */
export function inPlainWords(error: unknown): string {
  if (error instanceof Trouble) return error.message;
  const details = error instanceof Error ? (error.stack ?? error.message) : String(error);
  if (FULL_DISK.test(details)) return 'The disk is full: free some space, then run this again.';
  return details;
}
