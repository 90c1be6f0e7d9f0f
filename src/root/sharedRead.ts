import { onAuthCachesCleared } from '@/core/identity';

const SERVES_MS = 10_000;

/**
 * Calls with the same id share one answer for ten seconds, as the boot and the sign-in events load the same data. Reads
 * again after a failure or a sign-out, and after an empty answer, as a new owner may be setting up the business.
 */
export function sharedRead<T>(read: (id: string) => Promise<T>): (id: string) => Promise<T> {
  let last: { id: string; askedAt: number; answer: Promise<T> } | null = null;
  onAuthCachesCleared(() => void (last = null));

  return (id) => {
    if (last?.id === id && Date.now() - last.askedAt < SERVES_MS) return last.answer;
    const asked = { id, askedAt: Date.now(), answer: read(id) };
    last = asked;
    const forget = () => {
      if (last === asked) last = null;
    };
    asked.answer.then((answer) => answer || forget(), forget);
    return asked.answer;
  };
}
