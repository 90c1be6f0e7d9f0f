import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { type ComponentType, useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { AuthScreen } from '@/auth/AuthScreen';
import { ResetPasswordScreen } from '@/auth/ResetPasswordScreen';
import { SignUpScreen } from '@/auth/SignUpScreen';
import { BankFeedScreen } from '@/bankfeed/BankFeedScreen';
import { BushJournalScreen } from '@/booking/BushJournalScreen';
import { ClientDetailsScreen } from '@/clients/details/ClientDetailsScreen';
import { ClientsScreen } from '@/clients/list/ClientsScreen';
import { AdminDayClosureScreen } from '@/closure/AdminDayClosureScreen';
import { OperatorHomeScreen } from '@/crew/OperatorHomeScreen';
import { OperatorSettingsScreen } from '@/crew/OperatorSettingsScreen';
import { TeamManagementScreen } from '@/crew/TeamManagementScreen';
import { ExpensesScreen } from '@/expenses/ExpensesScreen';
import { WhatCanTavrelDoScreen } from '@/help/WhatCanTavrelDoScreen';
import { MyHoursScreen } from '@/hours/MyHoursScreen';
import { TimesheetsScreen } from '@/hours/TimesheetsScreen';
import { JobHistoryScreen } from '@/invoicing/JobHistoryScreen';
import { QuotesScreen } from '@/invoicing/QuotesScreen';
import { BulkEmailScreen } from '@/messaging/BulkEmailScreen';
import { ClientRepliesScreen } from '@/messaging/ClientRepliesScreen';
import { MileageScreen } from '@/mileage/MileageScreen';
import { OnboardingWizard } from '@/onboarding/OnboardingWizard';
import { SetupChecklistScreen } from '@/onboarding/SetupChecklistScreen';
import { CalendarScreen } from '@/run/calendar/calendarScreen';
import { HomeScreen } from '@/run/home/HomeScreen';
import { SeasonalsScreen } from '@/seasonal/SeasonalsScreen';
import { SettingsScreen } from '@/settings/SettingsScreen';
import { TaxScreen } from '@/tax/TaxScreen';
import { DeactivatedNotice } from '../DeactivatedNotice';
import type { RootState } from '../root';
import { useTheme, withLightTheme } from '../ui/theme';
import { type RouteName, type Routes, routesFor, type ScreenProps } from './routes';
import { initialRoute } from './startRoute';

const Stack = createNativeStackNavigator<Routes>();

/** The home screen, opened in its crew view. */
function AdminHomeRedirect({ navigation }: ScreenProps<'AdminHome'>) {
  const { bgCanvas } = useTheme();
  useEffect(() => navigation.replace('Home', { homeView: 'crew' }), [navigation]);
  return (
    <View style={[styles.redirect, { backgroundColor: bgCanvas }]}>
      <ActivityIndicator color="#3B82F6" />
    </View>
  );
}

type Screens = { [Route in RouteName]: ComponentType<ScreenProps<Route>> };

const SCREENS: Omit<Screens, 'ResetPassword'> = {
  Auth: withLightTheme(AuthScreen),
  SignUp: withLightTheme(SignUpScreen),
  Deactivated: DeactivatedNotice,
  Onboarding: withLightTheme(OnboardingWizard),
  Home: withLightTheme(HomeScreen),
  AdminHome: AdminHomeRedirect,
  OperatorHome: withLightTheme(OperatorHomeScreen),
  Clients: withLightTheme(ClientsScreen),
  ClientDetails: withLightTheme(ClientDetailsScreen),
  ClientReplies: withLightTheme(ClientRepliesScreen),
  JobHistory: withLightTheme(JobHistoryScreen),
  Tax: TaxScreen,
  Mileage: MileageScreen,
  Calendar: withLightTheme(CalendarScreen),
  Quotes: withLightTheme(QuotesScreen),
  Seasonals: withLightTheme(SeasonalsScreen),
  Expenses: withLightTheme(ExpensesScreen),
  BulkEmail: withLightTheme(BulkEmailScreen),
  Settings: withLightTheme(SettingsScreen),
  SetupChecklist: withLightTheme(SetupChecklistScreen),
  BushJournal: withLightTheme(BushJournalScreen),
  TeamManagement: withLightTheme(TeamManagementScreen),
  AdminDayClosure: withLightTheme(AdminDayClosureScreen),
  Timesheets: withLightTheme(TimesheetsScreen),
  MyHours: withLightTheme(MyHoursScreen),
  WhatCanTavrelDo: withLightTheme(WhatCanTavrelDoScreen),
  BankFeed: withLightTheme(BankFeedScreen),
};
const LightResetPassword = withLightTheme(ResetPasswordScreen);
const MemberSettings = withLightTheme(OperatorSettingsScreen);

interface Props {
  state: RootState;
  onPasswordChanged: () => void;
}

/** The screens that the user has now. */
export function Navigator({ state, onPasswordChanged }: Props) {
  const { authGate, role } = state;
  const screenOf = (route: Exclude<RouteName, 'ResetPassword'>) =>
    (route === 'Settings' && role !== 'admin' ? MemberSettings : SCREENS[route]) as ComponentType<object>;

  return (
    <Stack.Navigator initialRouteName={initialRoute(state)} screenOptions={{ headerShown: false }}>
      {routesFor(authGate === 'allowed', role).map((route) =>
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

const styles = StyleSheet.create({ redirect: { flex: 1, alignItems: 'center', justifyContent: 'center' } });
