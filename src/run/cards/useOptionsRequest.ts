import { useEffect, useEffectEvent, useState } from 'react';

type Request = string | number | null | undefined;

/**
 * Calls `open` for each new request to open a card's options, the first one too. `open` runs during the render, so it
 * may only set the card's own state.
 */
export function useOptionsRequest(request: Request, open: () => void, onOpened?: () => void): void {
  const [answered, setAnswered] = useState<Request>();
  if (request !== answered) {
    setAnswered(request);
    if (request) open();
  }
  const reportOpened = useEffectEvent(() => onOpened?.());
  useEffect(() => {
    if (request) reportOpened();
  }, [request]);
}
