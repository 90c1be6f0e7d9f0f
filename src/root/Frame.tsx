import { DefaultTheme, NavigationContainer } from '@react-navigation/native';
import { useEffect } from 'react';
import { StatusBar, StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { toast } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { ErrorBoundary } from './ErrorBoundary';
import { logger } from '@/core/logging/logger';
import { AppUpdatesModal } from '@/help/updates/AppUpdatesModal';
import { AppUpdatesProvider } from '@/help/updates/AppUpdatesProvider';
import { HelpChatModal } from '@/help/chat/HelpChatModal';
import { GlobalFeedbackModal } from '@/help/feedback/GlobalFeedbackModal';
import { HelpProvider } from '@/help/HelpProvider';
import { PendingUpdateNudge } from '@/help/updates/PendingUpdateNudge';
import { TaxQuestionSheet } from '@/invoicing/setupGate/TaxQuestionSheet';
import { t } from '@/i18n/messages';
import { setupNotificationResponseHandler } from '@/messaging/push/taps';
import { backButton } from '@/platform/backButton';
import { refocusIfLost } from '@/platform/focus';
import { GestureRoot } from '@/platform/gestureRoot';
import { hideSplash } from '@/platform/splash';
import { AlertsProvider } from '@/app/attention/alertStore';
import { NeedsYouProvider } from './attention/NeedsYouProvider';
import { MenuProvider } from '@/app/menu/menu';
import { MenuModal } from './menu/MenuModal';
import type { Navigator } from './Navigator';
import { SignInNavigator } from './SignInNavigator';
import { pageRoute } from '@/app/navigation/pageAddress';
import { navigationRef } from '@/app/navigation/ref';
import { screenStack } from '@/app/navigation/screenStack';
import { isHomeRoute } from '@/app/navigation/routes';
import { SessionHealthBanner } from '@/app/resume';
import { StartingScreen } from './Startup';
import { isSignedInAndSetUp, navigatorKey, type Root, type RootState, userIdOf } from './root';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { dark, ThemeProvider, useTheme } from '@/app/ui/theme';

interface Props {
  root: Root;
  state: RootState;
  /** Needed once somebody is signed in. */
  MemberNavigator?: typeof Navigator | null;
}

export function Frame({ root, state, MemberNavigator }: Props) {
  return (
    <GestureRoot style={styles.fill}>
      <SafeAreaProvider>
        <ThemeProvider>
          <ErrorBoundary>
            <HelpProvider isSignedInAndSetUp={isSignedInAndSetUp(state)}>
              <MenuProvider>
                <AppUpdatesProvider>
                  <AlertsProvider>
                    <NeedsYouProvider
                      key={navigatorKey(state)}
                      isSignedInAndSetUp={isSignedInAndSetUp(state)}
                    >
                      <DialogProvider>
                        <Screens root={root} state={state} MemberNavigator={MemberNavigator} />
                      </DialogProvider>
                    </NeedsYouProvider>
                  </AlertsProvider>
                </AppUpdatesProvider>
              </MenuProvider>
            </HelpProvider>
          </ErrorBoundary>
        </ThemeProvider>
      </SafeAreaProvider>
    </GestureRoot>
  );
}

function Screens({ root, state, MemberNavigator }: Props) {
  const isAllowed = state.authGate === 'allowed';
  // While the user's role loads after the sign-in, the starting screen covers the sign-in form, which would look idle.
  const isComingIn = !isAllowed && state.session !== null;
  const newcomer = isAllowed && state.newcomer;
  useEffect(() => {
    if (!newcomer) return;
    toast(t('auth.signedInAs', { email: newcomer }));
    root.set({ newcomer: undefined });
  }, [root, newcomer]);
  useEffect(() => backButton(screenStack), []);
  return (
    <View style={styles.fill} onLayout={hideSplash}>
      <ThemedStatusBar lightSurface={!isAllowed} />
      <SessionHealthBanner />
      <NavigationContainer
        ref={navigationRef}
        theme={THEME}
        documentTitle={{ enabled: false }}
        onReady={() => {
          noteRoute(root);
          setupNotificationResponseHandler();
        }}
        onStateChange={() => {
          noteRoute(root);
          refocusIfLost();
        }}
      >
        <MenuModal />
        {isAllowed && MemberNavigator ? (
          <MemberNavigator
            state={state}
            onPasswordChanged={() => root.set({ passwordChangePending: false })}
          />
        ) : (
          <SignInNavigator />
        )}
      </NavigationContainer>
      {isComingIn ? (
        <View style={StyleSheet.absoluteFill}>
          <StartingScreen hasFonts />
        </View>
      ) : null}
      {isAllowed && state.role !== 'deactivated' ? (
        <>
          <HelpChatModal />
          <GlobalFeedbackModal />
          <PendingUpdateNudge />
          <TaxQuestionSheet />
        </>
      ) : null}
      <AppUpdatesModal />
    </View>
  );
}

const THEME = { ...DefaultTheme, colors: { ...DefaultTheme.colors, background: 'white' } };

function ThemedStatusBar({ lightSurface }: { lightSurface: boolean }) {
  const isDark = useTheme() === dark && !lightSurface;
  return <StatusBar barStyle={isDark ? 'light-content' : 'dark-content'} />;
}

function noteRoute(root: Root): void {
  const state = navigationRef.getRootState();
  const route = state?.routes[state.index]?.name;
  if (!route) return;
  if (isHomeRoute(route) || route === pageRoute()) root.set({ homeReachedBy: userIdOf(root.get()) });
  logger.setRoute(route);
  breadcrumb('navigation', route);
  logger.logStatusUpdated({
    status: { key: 'navigation', to: route },
    cause: { category: 'user_action' },
  });
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
