/** Something on this machine that its user can mend: the message says what is wrong and the way out. */
export class Trouble extends Error {}

/** What to show of an error that ended a command: a sentence where we know the way out, else all of it. */
export function inPlainWords(error: unknown): string {
  if (error instanceof Trouble) return error.message;
  const details = error instanceof Error ? (error.stack ?? error.message) : String(error);
  const taken = /EADDRINUSE.*:(\d+)/.exec(details);
  if (taken) {
    return `Port ${taken[1]} is in use, maybe by another start of Tavrel. Stop that, or take another port: PORT=${Number(taken[1]) + 100} npm start`;
  }
  // Node's copying of folders reports a full disk as EIO.
  if (/ENOSPC|EIO|No space left on device/.test(details)) {
    return 'The disk is full: free some space, then run this again.';
  }
  if (/PostgreSQL did not start/.test(details) || isBrokenData(error)) {
    return `${(error as Error).message.trim()}\nThe databases of this machine can't be opened: "npm run reset" begins anew.`;
  }
  return details;
}

/** By the database's own codes: a missing database or file, broken data, a fault inside. */
const isBrokenData = (error: unknown) => /^(3D|58|XX)/.test((error as { code?: string } | null)?.code ?? '');
