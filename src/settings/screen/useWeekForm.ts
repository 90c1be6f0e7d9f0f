/*
 * Gathers the schedule, briefing and profile values of the settings store, with their setters,
 * into one flat object. Views spread it into a `ScheduleSection` or pick single fields from it.
 */
import { useSettingsStore } from './useSettingsStore';

/** What a `ScheduleSection` edits. */
export function useWeekForm() {
  const { store, settings } = useSettingsStore();
  // The object is new on each render, so it shouldn't serve as an effect dependency.
  return {
    startTime: settings.startTime,
    setStartTime: store.setStartTime,
    defaultHours: settings.defaultHours,
    setDefaultHours: store.setDefaultHours,
    useCustomSchedule: settings.useCustomSchedule,
    setUseCustomSchedule: store.setUseCustomSchedule,
    userSchedule: settings.userSchedule,
    onUpdateDay: store.updateScheduleDay,
    briefingEnabled: settings.briefingEnabled,
    setBriefingEnabled: store.setBriefingEnabled,
    briefingTime: settings.briefingTime,
    setBriefingTime: store.setBriefingTime,
    profile: settings.profile,
    setProfile: store.editProfile,
  };
}
