import { useEffect, useRef, useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { setSessionRecoveryKick } from '@/core/backend/requests';
import { getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { StatusTracker } from '@/core/logging/status';
import { syncOfflineActions } from '@/core/offline/replay';
import {
  authEvents,
  checkSessionState,
  isUsable,
  resumeEvents,
  sessionHealth,
  startSessionRecovery,
  stopSessionRecovery,
  type Wake,
} from '@/core/session';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { network } from '@/platform/network';
import type { RootState } from '@/root/root';
import { dropSession, startRenewingSession, stopRenewingSession } from './sessionData';
import { Icon } from './ui/Icon';
import { boldText, Colors } from './ui/theme';

function goOn(wake: Wake): void {
  resumeEvents._emit(wake);
  syncOfflineActions().catch(() => {}); // the next chance tries again
}

function recover(from: string): void {
  logger.logEvent('session_recovery_start', { from });
  startSessionRecovery(() => {
    logger.logEvent('session_recovered');
    goOn('return');
  });
}

// The session is refreshed automatically while the app is in front.

async function checkSession(from: 'cold_start' | 'resume'): Promise<void> {
  const userId = getCachedUserId();
  const state = await checkSessionState();
  if (getCachedUserId() !== userId) return; // the user has signed out since
  const canGoOn = isUsable(state);
  if (from === 'cold_start') logger.logEvent(canGoOn ? 'session_restore_success' : 'session_restore_fail');
  startRenewingSession();
  if (!canGoOn) {
    authEvents._emit();
    return;
  }
  goOn(from === 'cold_start' ? 'routine' : 'return');
  if (state === 'unknown' && getAppState() === 'active') recover(from);
  else stopSessionRecovery();
}

/** Keeps the session usable while the user is signed in, and signs out when it has ended. */
export function useAppResume(gate: RootState['authGate']): void {
  const isFirstForeground = useRef(true);
  const isEnding = useRef(false);

  useEffect(() => {
    if (gate !== 'allowed') return;
    isFirstForeground.current = false;
    isEnding.current = false;
    void checkSession('cold_start');
    setSessionRecoveryKick(() => {
      if (getAppState() === 'active' && sessionHealth.get() !== 'recovering') recover('anon_guard');
    });
    return () => {
      setSessionRecoveryKick();
      stopSessionRecovery();
    };
  }, [gate]);

  useEffect(
    () =>
      onAppStateChange((state) => {
        StatusTracker.setStatus('app_state', state, { cause: { category: 'system' } });
        if (state !== 'active') {
          stopSessionRecovery();
          stopRenewingSession();
        } else if (gate !== 'allowed' || isFirstForeground.current) {
          isFirstForeground.current = false;
          startRenewingSession();
        } else {
          void checkSession('resume');
        }
      }),
    [gate],
  );

  useEffect(() => {
    async function endSession(): Promise<void> {
      const { isConnected, isInternetReachable } = await network.read();
      if (!isConnected || !isInternetReachable) {
        console.warn('[useAppResume] Auth failure suppressed — no network');
        return;
      }
      if (isEnding.current) return;
      isEnding.current = true;
      stopSessionRecovery();
      // The root then shows the sign-in screen, and says why.
      await dropSession();
    }
    authEvents.onAuthFailure(() => void endSession());
    return () => authEvents.removeHandler();
  }, []);
}

const subscribeHealth = (listener: () => void) => sessionHealth.subscribe(listener);

/** Says that the session can't be confirmed for now, and moves the screens down. */
export function SessionHealthBanner() {
  useLanguage();
  const { top } = useSafeAreaInsets();
  const health = useSyncExternalStore(subscribeHealth, sessionHealth.get);
  if (health === 'ok') return null;
  return (
    // Screens leave room for the status bar. The negative margin moves that room behind the banner.
    <View role="status" style={[styles.banner, { paddingTop: top + 4, marginBottom: -top }]}>
      <Icon name="cloud-offline-outline" size={16} color={Colors.warningText} />
      <Text style={styles.text}>{t('alerts.reconnectingSavedData')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    zIndex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    paddingHorizontal: 12,
    paddingBottom: 4,
    backgroundColor: Colors.warningBg,
    pointerEvents: 'none',
  },
  text: { flexShrink: 1, ...boldText(14), color: Colors.warningText },
});
