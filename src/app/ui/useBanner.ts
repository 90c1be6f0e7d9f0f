import { useEffect, useRef, useState } from 'react';

/** A notice that goes by itself after a while. The next one takes its place. */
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
