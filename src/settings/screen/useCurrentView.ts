import { usePreventRemove } from '@react-navigation/native';
import { useEffect, useEffectEvent, useState } from 'react';
import type { ScreenProps } from '@/app/navigation/routes';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { logger } from '@/core/logging/logger';
import { leaveField } from '@/platform/keyboard';
import { animateNextLayout } from '@/platform/motion';
import { type CurrentView, deepLinkView, type SettingsView } from './views';

const WAYS_BACK = ['GO_BACK', 'POP'];

interface Notices {
  /** A link of another screen has chosen the view. */
  onLinked: () => void;
  /** A view closes. */
  onLeave: () => void;
}

/** Which view the settings show. Going back leads from a view to the list, not out of the settings. */
export function useCurrentView({ navigation, route }: ScreenProps<'Settings'>, notices: Notices) {
  const [view, show] = useState<CurrentView>('index');

  const { section, focusBank } = route.params ?? {};
  const linked = typeof section === 'string' ? deepLinkView(section, focusBank === true) : null;
  const [followed, setFollowed] = useState<object>();
  if (linked && route.params !== followed) {
    setFollowed(route.params);
    show(linked);
  }
  const clearLink = useEffectEvent(() => {
    notices.onLinked();
    // So that `onLinked` is also called when the same link is opened again.
    navigation.setParams({ section: undefined, focusBank: undefined });
  });
  useEffect(() => {
    if (linked) clearLink();
  }, [linked]);

  function open(next: SettingsView): void {
    logger.logEvent('settings_section_open', { section: next });
    animateNextLayout();
    show(next);
  }

  async function leave(): Promise<void> {
    // Some fields correct what was typed when they lose the focus.
    await leaveField();
    notices.onLeave();
  }

  /** From one view to another. */
  const goOn = useOneAtATime(async (next: SettingsView) => {
    await leave();
    show(next);
  });

  const close = useOneAtATime(async () => {
    await leave();
    animateNextLayout();
    show('index');
  });
  usePreventRemove(view !== 'index', ({ data: { action } }) => {
    if (WAYS_BACK.includes(action.type)) void close();
    else navigation.dispatch(action);
  });

  return { view, open, goOn, close };
}
