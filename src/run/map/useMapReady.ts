import { useEffect, useEffectEvent, useState } from 'react';
import { logger } from '@/core/logging/logger';

const READY_MS = 4000;

/**
 * Whether the map can be drawn on. Some phones never report that, so after a while it is assumed. If the report comes
 * after all, `cameLate` is true: the map may have missed pins, lines and its frame.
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
