import { useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { HomeJob, StatusTab } from '../types';

export interface OptionsRequest {
  job: HomeJob;
  /** Rises with each request, so that the same job can be asked for again. */
  token: number;
}

interface Needs {
  /** Shows the day, also after the user comes back from another screen. */
  chooseDay: (day: string) => void;
  setTab: (tab: StatusTab) => void;
}

/** Lets the rest of the screen lead to a job: `openOptions` shows its day and opens its card's options. */
export function useOpenOptions({ chooseDay, setTab }: Needs) {
  const [optionsRequest, setOptionsRequest] = useState<OptionsRequest | null>(null);

  const openOptions = useStableCallback((job: HomeJob) => {
    if (job.scheduled_date) chooseDay(job.scheduled_date);
    setTab('pending');
    setOptionsRequest((before) => ({ job, token: (before?.token ?? 0) + 1 }));
  });

  return { optionsRequest, openOptions };
}
