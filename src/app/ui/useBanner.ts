import { useEffect, useRef, useState } from 'react';

/** A notice that disappears after a while, or when the next one comes. */
export function useBanner<Banner>() {
  const [banner, setBanner] = useState<Banner | null>(null);
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(hiding.current), []);

  function show(next: Banner, ms: number): void {
    clearTimeout(hiding.current);
    setBanner(next);
    hiding.current = setTimeout(() => setBanner(null), ms);
  }
  return [banner, show] as const;
}
