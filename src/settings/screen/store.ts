import {
  getCachedUserId,
  isOwner,
  noteOnlinePaymentsFrom,
  setCachedCountry,
  setCachedSmsCopyMode,
} from '@/core/identity';
import { humanizeDbError } from '@/core/dbErrors';
import { longToast, toast, toastError } from '@/core/dialogs';
import { changesOf } from '@/core/edits';
import { isOfflineFailure } from '@/core/net';
import { tellReplayed } from '@/core/offline/replay';
import { fetchSignedInUser } from '@/core/session';
import { DEFAULT_DAY_START } from '@/core/clock';
import { t, type TextKey } from '@/i18n/messages';
import { fetchInstructionsWith } from '@/invoicing/howToPay/howToPayData';
import { setMessageTemplatesCache } from '@/messaging/templates/store';
import type { ProfileForm, ScheduleDay, SettingsState, SettingsStore, WeekForm } from '../types';
import { offerDayOffMoves } from './dayOff';
import { formOf, settingsOutsideForm, fetchSettings, fetchStoredWeek, weekPartOf } from './load';
import {
  checkSettings,
  editedColumns,
  editedInstructions,
  only,
  saveProfile,
  saveWeek,
  startTimeOf,
} from './save';
import { type DayRow, isSameWorkingWeek, readWeek, seedSchedule7Days, weekToWrite } from './schedule';

// The owner's settings and their autosave. Edits are saved once the owner pauses. After a failure they are tried again,
// even when no screen shows them any more.

const PAUSE_MS = 2000;
const RETRY_MS = 15_000;

const stores = new Map<string, SettingsStore>();

/** The signed-in owner's settings. They stay as long as a screen shows them or an edit waits to be saved. */
export function settingsStore(): SettingsStore {
  const ownerId = getCachedUserId() ?? '';
  const store = stores.get(ownerId) ?? createStore(ownerId);
  stores.set(ownerId, store);
  return store;
}

const NOTHING_LOADED: SettingsState = {
  profile: formOf({}),
  errors: { payment_instructions: {} },
  startTime: DEFAULT_DAY_START,
  defaultHours: '7',
  useCustomSchedule: false,
  userSchedule: seedSchedule7Days(null, 7, DEFAULT_DAY_START),
  briefingEnabled: true,
  briefingTime: '06:00',
  row: null,
  services: [],
  clientCount: null,
  howToPayUsable: false,
  cardSwap: null,
  onlinePayments: null,
  templates: {},
  templatesReady: false,
  canEditTemplates: false,
  quoteTerms: null,
  hasLoadedOnce: false,
  failure: '',
  isSaving: false,
  savedBanners: 0,
};

type Loaded = Awaited<ReturnType<typeof fetchSettings>>;

function createStore(ownerId: string): SettingsStore {
  let state = NOTHING_LOADED;
  const listeners = new Set<() => void>();

  /** Rises with each edit. */
  let revision = 0;
  let savedRevision = 0;
  /**
   * The edited fields that aren't saved yet, each with its last edit. Those of a weekday are named like "6.hours", and
   * ways to pay like "payment_instructions.zelle".
   */
  const edited = new Map<string, number>();
  const isEdited = (name: string) => edited.has(name);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: Promise<void> | null = null;
  let isLoading = false;
  /** Rises with each write: what was read before may be old. */
  let writes = 0;
  let savedWeek: DayRow[] = [];
  /** Whether the owner knows that the edits aren't being saved. */
  let wasTold = false;

  const isDirty = () => revision > savedRevision;
  const isSignedIn = () => getCachedUserId() === ownerId;

  function set(change: Partial<SettingsState>): void {
    state = { ...state, ...change };
    for (const listener of listeners) listener();
  }

  function dropIfIdle(): void {
    // A store can get an edit after it was dropped, from a slow request. By then a screen may show the next store.
    const isDropped = stores.get(ownerId) !== store;
    if (!isDropped && !listeners.size && !running && !isDirty()) stores.delete(ownerId);
  }

  // Loading

  async function fetchInitialData(): Promise<void> {
    if (isLoading) return;
    isLoading = true;
    try {
      let writesBefore: number;
      let loaded: Loaded;
      do {
        writesBefore = writes;
        loaded = await fetchSettings(ownerId);
      } while (writes !== writesBefore);
      if (isSignedIn()) {
        takeOver(loaded);
        // Edits that were made before anything could be loaded may have no save planned.
        if (isDirty()) saveIn(PAUSE_MS);
      }
    } catch (failure) {
      set({
        failure: isOfflineFailure(failure)
          ? t('settings.offlinePaused')
          : humanizeDbError(failure, t('settings.couldNotLoad')),
      });
    }
    isLoading = false;
    set({ hasLoadedOnce: true });
  }

  /** Shows the loaded settings. Unsaved edits stay. */
  function takeOver({ email, row, services, week, clientCount }: Loaded): void {
    takeOverStoredWeek(week);
    const stored = formOf(row, email);
    const payment_instructions = {
      ...stored.payment_instructions,
      ...editedInstructions(state.profile, isEdited),
    };
    set({
      ...settingsOutsideForm(row),
      ...weekPartOf(row, state),
      ...only(state, isEdited),
      profile: { ...stored, ...only(state.profile, isEdited), payment_instructions },
      services,
      clientCount: clientCount ?? state.clientCount,
      failure: '',
    });
    setCachedSmsCopyMode(row.sms_copy_to_clipboard);
    // The country may have been changed on another phone, or by a request whose answer was lost.
    if (row.country) setCachedCountry(row.country);
    if (!isOwner()) return;
    noteOnlinePaymentsFrom(row);
    if (state.templatesReady) setMessageTemplatesCache(ownerId, state.templates);
  }

  function takeOverStoredWeek(rows: DayRow[]): void {
    // While weekdays have unsaved edits, `savedWeek` stays: the next save compares the new week with `savedWeek` to
    // find the days that were switched off. `rows` may already have the edits if a save worked but its answer was lost.
    if (!state.row || !isEdited('useCustomSchedule')) savedWeek = rows;
    const { userSchedule, ...week } = readWeek(rows, state);
    set({ ...week, ...only(state, isEdited), userSchedule: withEditedDays(userSchedule) });
  }

  const withEditedDays = (days: ScheduleDay[]): ScheduleDay[] =>
    days.map((day, weekday) => ({
      ...day,
      ...only(state.userSchedule[weekday]!, (name) => isEdited(`${weekday}.${name}`)),
    }));

  // Editing

  function edit(change: Partial<SettingsState>, names: string[]): void {
    revision += 1;
    for (const name of names) edited.set(name, revision);
    set(change);
    saveIn(PAUSE_MS);
  }

  function saveIn(ms: number): void {
    clearTimeout(timer);
    timer = setTimeout(() => void runSettingsSave(), ms);
  }

  const setterOf =
    <Name extends keyof WeekForm>(name: Name) =>
    (value: WeekForm[Name]) =>
      edit({ [name]: value }, [name]);

  function editProfile(change: ProfileForm | ((old: ProfileForm) => ProfileForm)): void {
    const { profile: old } = state;
    const profile = typeof change === 'function' ? change(old) : change;
    const methods = changesOf(profile.payment_instructions, old.payment_instructions);
    edit({ profile }, [
      ...Object.keys(
        only(profile, (name) => profile[name as keyof ProfileForm] !== old[name as keyof ProfileForm]),
      ),
      ...Object.keys(methods).map((method) => `payment_instructions.${method}`),
    ]);
  }

  // Saving

  function runSettingsSave(): Promise<void> {
    running ??= run();
    return running;
  }

  async function run(): Promise<void> {
    const [begunAt, writesBefore] = [revision, writes];
    await save();
    running = null;
    set({ isSaving: false });
    // The owner is on another screen by now, which may have loaded the old settings.
    if (!listeners.size && writes !== writesBefore) tellReplayed();
    if (isDirty() && revision !== begunAt) void runSettingsSave();
    else dropIfIdle();
  }

  async function save(): Promise<void> {
    if (!isDirty()) return;
    if (!state.row) return tellOnce('settings.savedSettingsNotLoadedBody');
    clearTimeout(timer);
    const { errors, problem } = checkSettings(state);
    set({ errors, isSaving: !problem });
    if (problem) return;

    const form = state;
    const begunAt = revision;
    const fields = new Set(edited.keys());
    let week: DayRow[] | null;
    try {
      // What one owner typed must never reach the next one who signs in on this phone.
      if ((await fetchSignedInUser()).id !== ownerId) return forget();
      await writeColumns(form, fields);
      week = await writeWeek(form, fields);
    } catch {
      saveIn(RETRY_MS);
      return tellOnce('settings.settingsNotSavedBody');
    }
    savedRevision = begunAt;
    for (const [name, editedAt] of edited) if (editedAt <= begunAt) edited.delete(name);
    wasTold = false;
    showSavedBanner();
    if (week) await takeOverWeek(week);
  }

  async function writeColumns(form: SettingsState, fields: ReadonlySet<string>): Promise<void> {
    const columns = editedColumns(form, fields);
    if (fields.has('payment_instructions') && 'payment_instructions' in form.row!) {
      const changes = editedInstructions(form.profile, (name) => fields.has(name));
      columns.payment_instructions = await fetchInstructionsWith(ownerId, changes);
    }
    if (!Object.keys(columns).length) return;
    await saveProfile(ownerId, columns);
    writes += 1;
    const { howToPayUsable } = state;
    set(settingsOutsideForm({ ...state.row!, ...columns }));
    if (state.howToPayUsable && !howToPayUsable) {
      toast(t(form.profile.reminder_enabled ? 'howToPay.savedReminders' : 'howToPay.savedNoReminders'));
    }
    if (isSignedIn()) setCachedSmsCopyMode(state.row!.sms_copy_to_clipboard);
  }

  /** Returns the week if it had to be written. */
  async function writeWeek(form: SettingsState, fields: ReadonlySet<string>): Promise<DayRow[] | null> {
    const startTime = startTimeOf(form);
    const isWeekEdited = ['startTime', 'defaultHours', 'useCustomSchedule'].some((name) => fields.has(name));
    if (!isWeekEdited && isSameWorkingWeek(weekToWrite(form, startTime), savedWeek)) return null;
    // The save below overwrites all days. So first take over what another phone may have changed since the last load.
    const stored = await fetchStoredWeek(ownerId);
    if (stored.length !== savedWeek.length || !isSameWorkingWeek(savedWeek, stored))
      takeOverStoredWeek(stored);
    const week = weekToWrite(state, startTime);
    await saveWeek(ownerId, week);
    writes += 1;
    return week;
  }

  async function takeOverWeek(week: DayRow[]): Promise<void> {
    const wasOff = (weekday: number) =>
      savedWeek.some((day) => day.day_of_week === weekday && day.is_active === false);
    const daysOff = week
      .filter(({ day_of_week, is_active }) => !is_active && !wasOff(day_of_week))
      .map(({ day_of_week }) => day_of_week);
    savedWeek = week;
    set({ userSchedule: withEditedDays(seedSchedule7Days(week, 7, state.startTime)) });
    if (daysOff.length) await offerDayOffMoves(ownerId, week, daysOff);
  }

  /** Shows only one toast until a save succeeds, and none after the owner has signed out. */
  function tellOnce(key: TextKey): void {
    if (wasTold || !isSignedIn()) return;
    wasTold = true;
    longToast(t(key), 'error');
  }

  function forget(): void {
    savedRevision = revision;
    edited.clear();
    state = NOTHING_LOADED;
  }

  async function saveAll(): Promise<boolean> {
    clearTimeout(timer);
    await running;
    if (isDirty()) await runSettingsSave();
    await running;
    if (!isDirty() && !running) return true;
    longToast(t('settings.settingsNotSavedBody'), 'error');
    return false;
  }

  function leave(): void {
    clearTimeout(timer);
    if (!isDirty()) return;
    const { problem } = checkSettings(state);
    if (problem && state.row && isSignedIn()) toastError(t(problem));
    void runSettingsSave();
  }

  const showSavedBanner = () => set({ savedBanners: state.savedBanners + 1 });

  const store: SettingsStore = {
    get: () => state,
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
        dropIfIdle();
      };
    },
    fetchInitialData,
    runSettingsSave,
    saveAll,
    leave,
    isDirty,
    markSettingsDirty: () => edit({}, []),
    showSavedBanner,
    editProfile,
    setStartTime: setterOf('startTime'),
    setDefaultHours: setterOf('defaultHours'),
    setUseCustomSchedule: setterOf('useCustomSchedule'),
    setBriefingEnabled: setterOf('briefingEnabled'),
    setBriefingTime: setterOf('briefingTime'),
    updateScheduleDay(weekday, field, value) {
      const userSchedule = state.userSchedule.map((day) =>
        day.day_of_week === weekday ? { ...day, [field]: value } : day,
      );
      edit({ userSchedule }, [`${weekday}.${field}`, 'useCustomSchedule']);
    },
    noteSaved(columns = {}) {
      writes += 1;
      if (!state.row) return;
      const row = { ...state.row, ...columns };
      set({
        ...settingsOutsideForm(row),
        profile: { ...state.profile, ...only(formOf(row), (name) => name in columns) },
      });
    },
  };
  return store;
}
