import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { type ComponentType, useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { AuthScreen } from '@/auth/AuthScreen';
import { ResetPasswordScreen } from '@/auth/ResetPasswordScreen';
import { SignUpScreen } from '@/auth/SignUpScreen';
import { BankFeedScreen } from '@/bankfeed/BankFeedScreen';
import { BushJournalScreen } from '@/booking/BushJournalScreen';
import { ClientDetailsScreen } from '@/clients/details/ClientDetailsScreen';
import { ImportClientsPage } from '@/clients/import/ImportClientsPage';
import { ClientsScreen } from '@/clients/list/ClientsScreen';
import { AdminDayClosureScreen } from '@/closure/admin/AdminDayClosureScreen';
import { getBusinessToday } from '@/core/businessDay';
import { OperatorHomeScreen } from '@/crew/run/OperatorHomeScreen';
import { DeleteAccountPage } from '@/crew/settings/DeleteAccountPage';
import { OperatorSettingsScreen } from '@/crew/settings/OperatorSettingsScreen';
import { TeamManagementScreen } from '@/crew/team/TeamManagementScreen';
import { ExpensesScreen } from '@/expenses/ExpensesScreen';
import { WhatCanTavrelDoScreen } from '@/help/capabilities/WhatCanTavrelDoScreen';
import { MyHoursScreen } from '@/hours/MyHoursScreen';
import { TimesheetsScreen } from '@/hours/TimesheetsScreen';
import { useLanguage } from '@/i18n/language';
import { QuotesScreen } from '@/payments/quotes/QuotesScreen';
import { JobHistoryScreen } from '@/payments/workspace/JobHistoryScreen';
import { BuyTextsPage } from '@/messaging/credits/BuyTextsPage';
import { BulkEmailScreen } from '@/messaging/notify/wizard/BulkEmailScreen';
import { ClientRepliesScreen } from '@/messaging/history/ClientRepliesScreen';
import { MileageScreen } from '@/mileage/MileageScreen';
import { OnboardingWizard } from '@/onboarding/OnboardingWizard';
import { SetupChecklistScreen } from '@/onboarding/SetupChecklistScreen';
import { CalendarScreen } from '@/run/calendar/CalendarScreen';
import { HomeScreen } from '@/run/home/HomeScreen';
import { SeasonalsScreen } from '@/seasonal/screen/SeasonalsScreen';
import { SettingsScreen } from '@/settings/screen/SettingsScreen';
import { TaxScreen } from '@/tax/TaxScreen';
import { DeactivatedNotice } from './DeactivatedNotice';
import { DeveloperMenu } from './DeveloperMenu';
import type { RootState } from './root';
import { screenColumn } from '@/app/ui/column';
import { useTheme, withLightTheme } from '@/app/ui/theme';
import { useOpenGalleryAtStart } from '@/app/navigation/galleryAddress';
import { pageRoute } from '@/app/navigation/pageAddress';
import { type RouteName, type Routes, routesFor, type ScreenProps } from '@/app/navigation/routes';
import { initialRoute } from './startRoute';

const Stack = createNativeStackNavigator<Routes>();

const FULL_WIDTH = new Set<RouteName>(['Calendar', 'Timesheets']);

/** The home screen, opened in its crew view of today. */
function AdminHomeRedirect({ navigation }: ScreenProps<'AdminHome'>) {
  const { bgCanvas } = useTheme();
  useEffect(() => {
    const { routes, index } = navigation.getState();
    const params = { homeView: 'crew', filterDate: getBusinessToday() } as const;
    // Notifications about the crew open this route. The home screens must not pile up.
    if (routes[index - 1]?.name === 'Home') navigation.popTo('Home', params);
    else navigation.replace('Home', params);
  }, [navigation]);
  return (
    <View style={[styles.redirect, { backgroundColor: bgCanvas }]}>
      <ActivityIndicator color="#3B82F6" />
    </View>
  );
}

/**
 * Renders the screen again when the language changes, as screens look up their texts while they render. Takes a
 * function, so that the screen's code runs only when it is opened.
 */
function inLanguage<Props extends object>(screen: () => ComponentType<Props>) {
  return function ScreenInLanguage(props: Props) {
    useLanguage();
    const Screen = screen();
    return <Screen {...props} />;
  };
}

const lightScreen = <Props extends object>(screen: () => ComponentType<Props>) =>
  withLightTheme(inLanguage(screen));

type Screens = { [Route in RouteName]: ComponentType<ScreenProps<Route>> };

const SCREENS: Omit<Screens, 'ResetPassword'> = {
  Auth: lightScreen(() => AuthScreen),
  SignUp: lightScreen(() => SignUpScreen),
  Deactivated: inLanguage(() => DeactivatedNotice),
  Onboarding: lightScreen(() => OnboardingWizard),
  Home: lightScreen(() => HomeScreen),
  AdminHome: AdminHomeRedirect,
  OperatorHome: lightScreen(() => OperatorHomeScreen),
  Clients: lightScreen(() => ClientsScreen),
  ClientDetails: lightScreen(() => ClientDetailsScreen),
  ClientReplies: lightScreen(() => ClientRepliesScreen),
  JobHistory: lightScreen(() => JobHistoryScreen),
  Tax: inLanguage(() => TaxScreen),
  Mileage: inLanguage(() => MileageScreen),
  Calendar: lightScreen(() => CalendarScreen),
  Quotes: lightScreen(() => QuotesScreen),
  Seasonals: lightScreen<object>(() => SeasonalsScreen),
  Expenses: lightScreen(() => ExpensesScreen),
  BulkEmail: lightScreen(() => BulkEmailScreen),
  Settings: lightScreen(() => SettingsScreen),
  SetupChecklist: lightScreen(() => SetupChecklistScreen),
  BushJournal: lightScreen(() => BushJournalScreen),
  TeamManagement: lightScreen(() => TeamManagementScreen),
  AdminDayClosure: lightScreen(() => AdminDayClosureScreen),
  Timesheets: lightScreen(() => TimesheetsScreen),
  MyHours: lightScreen(() => MyHoursScreen),
  WhatCanTavrelDo: lightScreen(() => WhatCanTavrelDoScreen),
  BankFeed: lightScreen(() => BankFeedScreen),
  ImportClients: lightScreen(() => ImportClientsPage),
  BuyTexts: lightScreen(() => BuyTextsPage),
  DeleteAccount: lightScreen(() => DeleteAccountPage),
  Gallery: lightScreen(() => DeveloperMenu),
};
const LightResetPassword = lightScreen(() => ResetPasswordScreen);
const MemberSettings = lightScreen(() => OperatorSettingsScreen);

interface Props {
  state: RootState;
  onPasswordChanged: () => void;
}

export function Navigator({ state, onPasswordChanged }: Props) {
  const { authGate, role } = state;
  const routes = routesFor(authGate === 'allowed', role);
  useOpenGalleryAtStart(routes.includes('Gallery'));
  const screenOf = (route: Exclude<RouteName, 'ResetPassword'>) =>
    (route === 'Settings' && role !== 'admin' ? MemberSettings : SCREENS[route]) as ComponentType<object>;

  return (
    <Stack.Navigator
      initialRouteName={initialRoute(state, pageRoute())}
      screenOptions={{ headerShown: false }}
      screenLayout={({ route, children }) => (
        <View style={[styles.screen, !FULL_WIDTH.has(route.name) && screenColumn]}>{children}</View>
      )}
    >
      {routes.map((route) =>
        route === 'ResetPassword' ? (
          <Stack.Screen key={route} name={route}>
            {({ navigation }) => (
              <LightResetPassword
                onComplete={() => {
                  onPasswordChanged();
                  if (navigation.canGoBack()) navigation.goBack();
                }}
              />
            )}
          </Stack.Screen>
        ) : (
          <Stack.Screen key={route} name={route} component={screenOf(route)} />
        ),
      )}
    </Stack.Navigator>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  redirect: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
