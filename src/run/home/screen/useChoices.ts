import { useEffect, useState } from 'react';
import type { Routes } from '@/app/navigation/routes';
import { getCachedBusinessId } from '@/core/identity';
import { storage } from '@/platform/storage';
import type { HomeView, StatusTab } from '../types';
import type { PersonFilter } from '@/scheduling/runLead';

export type HomeParams = NonNullable<Routes['Home']>;

/** What the user has chosen to see. Another screen can set person and view by the route's params. */
export function useChoices({ homeView, operatorFilter, operatorName }: HomeParams) {
  const [tab, setTab] = useState<StatusTab>('pending');
  const [person, setPerson] = useState<{ filter: PersonFilter; name: string }>({
    filter: undefined,
    name: '',
  });
  const [stored, setView, showView] = useRemembered(
    `home_view:${getCachedBusinessId() ?? 'unknown'}`,
    homeView,
  );
  const view: HomeView = stored === 'crew' ? 'crew' : 'run';

  useEffect(() => {
    if (homeView) showView(homeView);
  }, [homeView, showView]);
  const [asked, setAsked] = useState<Pick<HomeParams, 'operatorFilter' | 'operatorName'>>({});
  if (asked.operatorFilter !== operatorFilter || asked.operatorName !== operatorName) {
    setAsked({ operatorFilter, operatorName });
    if (operatorFilter !== undefined) setPerson({ filter: operatorFilter, name: operatorName ?? '' });
  }

  const pickPerson = (filter: PersonFilter, name: string) => setPerson({ filter, name });
  return { tab, setTab, person, pickPerson, view, setView };
}

/** A text that the phone keeps: its value, a setter that stores it, and one that doesn't. */
export function useRemembered(key: string, first?: string) {
  const [value, show] = useState(first);
  useEffect(() => {
    storage.get(key).then(
      (stored) => show((chosen) => chosen ?? stored ?? undefined),
      () => {},
    );
  }, [key]);

  function remember(next: string): void {
    show(next);
    storage.set(key, next).catch(() => {});
  }
  return [value, remember, show] as const;
}
