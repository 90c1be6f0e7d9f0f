import { useState } from 'react';
import type { PanelMode } from '@/run/calendar/PanelBar';
import { useRemembered } from './useChoices';

export function usePanel() {
  const [mode, setMode] = useState<PanelMode>('map');
  const [stored, remember] = useRemembered('home_panel_expanded');
  const expanded = stored === '1';

  function open(next: PanelMode): void {
    setMode(next);
    remember('1');
  }
  return {
    mode,
    expanded,
    open,
    toggle: () => remember(expanded ? '0' : '1'),
    toggleCalendar: () => (expanded && mode === 'calendar' ? remember('0') : open('calendar')),
  };
}
