import { onAuthCachesCleared } from '@/core/identity';

const SERVES_MS = 10_000;

/**
 * Makes a read whose answer serves all who ask for the same within seconds: at a start, the boot and then each
 * event of the client load what there is to know of the user. It asks anew after a failure, once somebody has
 * signed out, and after an empty answer: a new owner may be setting up the business right now.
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
