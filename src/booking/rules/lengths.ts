/** The minutes that a job takes, as typed; null for anything but a whole number above 0. */
export function requiredJobLength(text: string): number | null {
  const minutes = /^[1-9]\d*$/.test(text.trim()) ? Number(text) : 0;
  return minutes && Number.isSafeInteger(minutes) ? minutes : null;
}
