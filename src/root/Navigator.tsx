import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { type ComponentType, useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { ResetPasswordScreen } from '@/auth/ResetPasswordScreen';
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
import { inLanguage, lightScreen } from './inLanguage';
import type { RootState } from './root';
import { screenColumn } from '@/app/ui/column';
import { useTheme } from '@/app/ui/theme';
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

type Screens = { [Route in RouteName]: ComponentType<ScreenProps<Route>> };

const SCREENS: Omit<Screens, 'Auth' | 'SignUp' | 'ResetPassword'> = {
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

/** The screens of members. Get it by `loadNavigator`: a browser loads this file while people sign in. */
export function Navigator({ state, onPasswordChanged }: Props) {
  const { role } = state;
  const routes = routesFor(role);
  useOpenGalleryAtStart(routes.includes('Gallery'));
  const screenOf = (route: RouteName) =>
    (route === 'Settings' && role !== 'admin'
      ? MemberSettings
      : SCREENS[route as keyof typeof SCREENS]) as ComponentType<object>;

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
