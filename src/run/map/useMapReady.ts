import { useEffect, useEffectEvent, useState } from 'react';
import { logger } from '@/core/logging/logger';

const READY_MS = 4000;

/**
 * Whether a map can be drawn on. Some phones never tell, so after a while it is taken for granted.
 * When the map tells after all, it `cameLate`, and may have missed what was drawn and framed meanwhile.
 */
export function useMapReady(logged: Record<string, string> = {}) {
  const [hasTold, setHasTold] = useState(false);
  const [hasTimedOut, setHasTimedOut] = useState(false);
  const timeOut = useEffectEvent(() => {
    logger.logEvent('map_ready_timeout', logged);
    setHasTimedOut(true);
  });

  useEffect(() => {
    if (hasTold) return;
    const timer = setTimeout(() => timeOut(), READY_MS);
    return () => clearTimeout(timer);
  }, [hasTold]);

  return {
    isReady: hasTold || hasTimedOut,
    cameLate: hasTold && hasTimedOut,
    onReady: () => setHasTold(true),
  };
}
