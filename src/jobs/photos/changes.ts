// Photos come and go out of a job card's sight: in the job's editor, and when those that waited are sent.

type Listener = (jobId: string) => void;

const listeners = new Set<Listener>();

/** Answers how to stop listening. */
export function onJobPhotosChanged(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** An invoice's own photos have no job. */
export function noteJobPhotosChanged(jobId?: string | null): void {
  if (jobId) listeners.forEach((listener) => listener(jobId));
}
