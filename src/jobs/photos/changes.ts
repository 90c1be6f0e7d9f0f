// Tells a job's card that its photos have changed elsewhere, such as in the job's editor.

type Listener = (jobId: string) => void;

const listeners = new Set<Listener>();

export function onJobPhotosChanged(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** An invoice's own photos have no job. */
export function noteJobPhotosChanged(jobId?: string | null): void {
  if (jobId) listeners.forEach((listener) => listener(jobId));
}
