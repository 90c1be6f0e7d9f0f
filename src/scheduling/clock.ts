const TIME_OF_DAY = /^(\d{1,2}):(\d{2})(?::(\d{2})(?:\.\d+)?)?$/;

/** Minutes after midnight of a locked start time such as "7:05" or "07:05:00"; null for anything else. */
export function parseFixedTime(text: unknown): number | null {
  const [, hours, minutes, seconds = 0] = (typeof text === 'string' && TIME_OF_DAY.exec(text)) || [];
  if (!hours || Number(hours) > 23 || Number(minutes) > 59 || Number(seconds) > 59) return null;
  return Number(hours) * 60 + Number(minutes);
}
