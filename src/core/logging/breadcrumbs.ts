const KEPT = 100;

export interface Breadcrumb {
  /** In milliseconds since 1970. */
  ts: number;
  cat: string;
  msg: string;
  meta?: Record<string, unknown>;
}

const trail: Breadcrumb[] = [];

export function breadcrumb(cat: string, msg: string, meta?: Record<string, unknown>): void {
  trail.push({ ts: Date.now(), cat, msg, meta });
  if (trail.length > KEPT) trail.shift();
}

/** The last steps, oldest first. */
export const getBreadcrumbs = (): Breadcrumb[] => [...trail];
