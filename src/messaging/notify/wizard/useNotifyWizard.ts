import { useMemo, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { mayBeOnline } from '@/core/connection';
import { otherAppShown } from '../../handOff';
import { SERVER_SMS_ENABLED, serverSmsAvailableHere, useServerSmsStatus } from '../../serverSms';
import { loadNotify, type NotifyLoad } from '../loadNotify';
import type { PickedTime, SendLaterOption } from '../sendLater';
import { retryUnsentEmails, type NoticesSent, openPhoneText, sendNotices } from '../sendNotices';
import type { Channel, MessageKind, NotifyStep, SortOrder } from '../types';
import { canSchedule, messagesFor, serverTemplateFor, sortClients, sortVisits } from '../visitRules';

export type NotifyProfile = NonNullable<NotifyLoad['profile']>;

export interface WizardOptions {
  /** Lists clients instead of visits, for a message in the user's own words. */
  clientsMode: boolean;
  /** Lists only the visits of `jobIds`, which were moved. */
  isReschedule: boolean;
  /** Must stay the same array: a new one reloads the data. */
  jobIds?: string[];
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
  /** Used until the profile has been read. */
  lastProfile: NotifyProfile;
  onProfile: (profile: NotifyProfile) => void;
}

interface Choices {
  step: NotifyStep;
  order: SortOrder;
  search: string;
  kind: MessageKind;
  ownWords: string;
  sendLater: SendLaterOption;
  picked: PickedTime;
  channel: Channel | null;
  error: string | null;
  /** The result of the send, shown instead of the steps. */
  sent: NoticesSent | null;
  /** How many of the phone's texts the user has opened. */
  openedCount: number;
}

function startingChoices({ clientsMode, isReschedule }: WizardOptions): Choices {
  const kindForVisits = isReschedule ? 'reschedule' : 'booking';
  return {
    step: 'who',
    order: clientsMode ? 'az' : 'chronological',
    search: '',
    kind: clientsMode ? 'own' : kindForVisits,
    ownWords: '',
    sendLater: 'now',
    picked: { day: '', time: '' },
    channel: null,
    error: null,
    sent: null,
    openedCount: 0,
  };
}

export type NotifyWizard = ReturnType<typeof useNotifyWizard>;

/** The wizard's state. It is new each time the wizard opens: late answers to earlier requests can't change it. */
export function useNotifyWizard(options: WizardOptions) {
  const { clientsMode, previousDates } = options;
  const today = getBusinessToday();
  const [choices, setChoices] = useState(() => startingChoices(options));
  const change = (changes: Partial<Choices>) => setChoices((before) => ({ ...before, ...changes }));
  const { data, failure, reload } = useListed(options, today);
  const { ticked, setTicked, visits, clients } = useTicked(data);
  const profile = data?.profile ?? options.lastProfile;
  const smsStatus = useServerSmsStatus(SERVER_SMS_ENABLED);
  const [isBusy, whileBusy] = useBusy();

  // The ticked visits decide which messages are offered. If the chosen message isn't offered, the first is taken.
  const tomorrow = getBusinessDateOffset(today, 1);
  const kinds = messagesFor(visits, tomorrow, clientsMode);
  if (!kinds.includes(choices.kind)) change({ kind: kinds[0] });

  const { step, kind, sendLater, channel, sent, openedCount } = choices;
  const canWait = canSchedule(kind) && !clientsMode;
  const steps: NotifyStep[] = ['who', 'what', ...(canWait ? (['when'] as const) : []), 'how', 'review'];
  const choice = canWait ? sendLater : 'now';
  const hasServerTexts = smsStatus?.step === 'approved' && serverSmsAvailableHere();
  /** Null if the phone sends the texts. */
  const serverTemplate = hasServerTexts && !clientsMode ? serverTemplateFor(kind) : null;

  async function send(): Promise<void> {
    if (!channel) return;
    change({ error: null });
    const isForPhone = channel === 'sms' && !serverTemplate;
    if (!isForPhone && !(await mayBeOnline())) return change({ error: t('notify.needsInternet') });
    try {
      const plan = { ...choices, ...profile, visits, clients, choice, channel, previousDates };
      change({ sent: await sendNotices({ ...plan, isServerRoute: !!serverTemplate }) });
    } catch {
      change({ error: t('phase6.sendFailed') });
    }
  }

  async function openNextText(): Promise<void> {
    const text = sent?.phoneTexts[openedCount];
    if (!text) return;
    await openPhoneText(text);
    await otherAppShown();
    change({ openedCount: openedCount + 1 });
  }

  return {
    ...choices,
    ...profile,
    change,
    clientsMode,
    previousDates,
    today,
    tomorrow,
    listed: data,
    hasFailed: !!failure,
    reload,
    ticked,
    setTicked,
    /** The ticked visits and clients. */
    visits,
    clients,
    kinds,
    /** When the message is sent. */
    choice,
    smsStatus,
    serverTemplate,
    steps,
    goOn: () => change({ step: steps[steps.indexOf(step) + 1] }),
    goBack: () => change({ step: steps[steps.indexOf(step) - 1], error: null }),
    isBusy,
    send: () => void whileBusy(send),
    openNextText: () => void whileBusy(openNextText),
    retryUnsentEmails: () =>
      void whileBusy(async () => {
        if (sent) change({ sent: await retryUnsentEmails(sent, choices.ownWords) });
      }),
  };
}

function useListed({ clientsMode, isReschedule, jobIds, onProfile }: WizardOptions, today: string) {
  return useLoad(async () => {
    const loaded = await loadNotify({
      businessId: getCachedBusinessId(),
      clientsMode,
      jobIds: isReschedule ? (jobIds ?? []) : undefined,
      today,
    });
    if (loaded.profile) onProfile(loaded.profile);
    return loaded;
  }, [clientsMode, isReschedule, jobIds, today, onProfile]);
}

/** The ticked ids are those of visits or, in clients mode, of clients. Each load resets them. */
function useTicked(listed?: NotifyLoad) {
  const [ticks, setTicks] = useState<{ of?: NotifyLoad; ids: ReadonlySet<string> }>();
  const ticked = useMemo(
    () => (ticks && ticks.of === listed ? ticks.ids : new Set(listed?.ticked)),
    [ticks, listed],
  );
  const { visits, clients } = useMemo(() => {
    const tickedVisits = listed?.visits.filter(({ jobId }) => ticked.has(jobId)) ?? [];
    const tickedClients = listed?.clients.filter(({ clientId }) => ticked.has(clientId)) ?? [];
    return {
      visits: sortVisits(tickedVisits, 'chronological'),
      clients: sortClients(tickedClients, 'az'),
    };
  }, [listed, ticked]);
  return { ticked, setTicked: (ids: ReadonlySet<string>) => setTicks({ of: listed, ids }), visits, clients };
}
