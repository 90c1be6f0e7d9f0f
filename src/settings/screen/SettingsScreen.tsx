/*
 * Renders the settings index or one settings view inside a single scroll area, so the header,
 * pull-to-reload and bottom inset are shared by both. `useCurrentView` holds which of the two is
 * shown: the list changes it through `open`, a view through `goOn`, and the header through
 * `close`. The data comes from the settings store, which `useFreshSettings` also receives and
 * which a pull or a retry loads again with `fetchInitialData`. Office members are sent back by
 * `useOwnersOnly`.
 */
import { type ComponentType, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { toastError } from '@/core/dialogs';
import { isOffice } from '@/core/identity';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { AppearanceSetting } from '../AppearanceSetting';
import { askToSendReport, sendDebugReport } from './debugReport';
import { useExclusiveWork } from './exclusiveWork';
import { SavedBanner } from './SavedBanner';
import { SettingsList } from './SettingsList';
import { hasOnlyDefaults } from './summaries';
import { useCurrentView } from './useCurrentView';
import { useSettingsSearch } from './useSettingsSearch';
import { useFreshSettings, useSettingsStore } from './useSettingsStore';
import { type SettingsView, VIEW_TITLES, type ViewProps } from './views';
import { AccountantView } from './views/AccountantView';
import { AlertsView } from './views/AlertsView';
import { BankTaxView } from './views/BankTaxView';
import { ExportView } from './views/ExportView';
import { HoursView } from './views/HoursView';
import { InvoicingView } from './views/InvoicingView';
import { LanguageView } from './views/LanguageView';
import { MessagingView } from './views/MessagingView';
import { PaidView } from './views/PaidView';
import { ProfileView } from './views/ProfileView';
import { RoutesView } from './views/RoutesView';
import { ServicesView } from './views/ServicesView';
import { TeamView } from './views/TeamView';
import { TimersView } from './views/TimersView';

/**
 * The `Record` type makes the compiler ask for a component for each `SettingsView`, so a new view
 * can't be forgotten here. 'index' is no key: the screen draws it as the list.
 */
const VIEWS: Record<SettingsView, ComponentType<ViewProps>> = {
  profile: ProfileView,
  team: TeamView,
  hours: HoursView,
  routes: RoutesView,
  services: ServicesView,
  timers: TimersView,
  paid: PaidView,
  banktax: BankTaxView,
  invoicing: InvoicingView,
  alerts: AlertsView,
  messaging: MessagingView,
  language: LanguageView,
  appearance: AppearanceSetting,
  accountant: AccountantView,
  export: ExportView,
};

/** The owner's settings: a list, or one view in its place. */
export function SettingsScreen(props: ScreenProps<'Settings'>) {
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  const { store, settings } = useSettingsStore();
  const { isRestarting } = useExclusiveWork();
  const search = useSettingsSearch();
  const { view, open, goOn, close } = useCurrentView(props, {
    onLinked: () => search.search(''),
    onLeave: store.leave,
  });
  // Two separate flags, as they show differently: a reload only turns the pull indicator, while a
  // report replaces the whole screen with `Loading`.
  const [isReloading, whileReloading] = useBusy();
  const [isReporting, whileReporting] = useBusy();
  useFreshSettings(store);
  useOwnersOnly(props);

  async function sendReport(): Promise<void> {
    // The question comes before `whileReporting`, so the settings stay visible behind it. If the
    // owner declines, nothing is sent and the flag is never set.
    if (await askToSendReport()) await whileReporting(sendDebugReport);
  }

  if (!settings.hasLoadedOnce || isReporting) {
    return (
      <View style={styles.screen}>
        <Loading />
      </View>
    );
  }
  // 'index' must be caught before the lookup, as `VIEWS` has no entry for it. With 'hours' this is
  // `HoursView`, and the header then shows its back button; with 'index' it is null, and the list
  // is drawn.
  const OpenView = view === 'index' ? null : VIEWS[view];
  // The banner floats above an open view but follows the list on the index. A failed load blocks a
  // view only if `hasOnlyDefaults` holds for it; otherwise the view opens with the data it has.
  return (
    <View style={styles.screen}>
      <AppHeader title={t(VIEW_TITLES[view])} showBack={view !== 'index'} onBack={() => void close()} />
      <View style={styles.rest}>
        {OpenView ? <SavedBanner floats /> : null}
        <KeyboardSafeScrollView
          // Opens each view at its top.
          key={view}
          refreshControl={
            <PullToReload
              refreshing={isReloading}
              onRefresh={() => void whileReloading(store.fetchInitialData)}
            />
          }
          style={isRestarting && styles.resting}
          contentContainerStyle={[styles.body, { paddingBottom: bottom + 40 }]}
        >
          {OpenView ? (
            // Without data, the view would show defaults as if they were stored.
            settings.failure && hasOnlyDefaults(view, settings) ? (
              <LoadFailed message={settings.failure} onRetry={() => void store.fetchInitialData()} />
            ) : (
              <OpenView onShow={(next) => void goOn(next)} />
            )
          ) : (
            <>
              <SettingsList search={search} onOpen={open} onSendReport={() => void sendReport()} />
              <SavedBanner />
            </>
          )}
        </KeyboardSafeScrollView>
      </View>
    </View>
  );
}

/** Office members have another settings screen. The member's role may just have changed. */
function useOwnersOnly({ navigation }: ScreenProps<'Settings'>): void {
  // Navigating is a side effect, so it waits for the effect instead of happening during render.
  // The screen may therefore be drawn once before it goes back.
  useEffect(() => {
    if (!isOffice()) return;
    toastError(t('settings.adminOnlyBody'));
    navigation.goBack();
  }, [navigation]);
}

/**
 * `resting` is applied while the app restarts for an update: the scroll area then takes no
 * touches, but the header lies outside it and still does.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    rest: { flex: 1 },
    resting: { pointerEvents: 'none' },
    body: { gap: Spacing.lg, padding: Spacing.md },
  });
