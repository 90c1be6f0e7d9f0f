import { Component, type ErrorInfo, type ReactNode } from 'react';
import { Platform, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Colors, Radius, Spacing } from '@/app/ui/theme';
import { en } from '@/i18n/catalog/en';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { showAlert } from '@/platform/alert';
import { updates } from '@/platform/updates';
import { logger } from '@/core/logging/logger';
import { reportCrash } from './crashData';

interface State {
  /** What was thrown, which can be anything. */
  failure?: { thrown: unknown };
}

export class ErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = {};

  static getDerivedStateFromError(thrown: unknown): State {
    return { failure: { thrown } };
  }

  override componentDidCatch(thrown: unknown, info: ErrorInfo): void {
    console.error('ErrorBoundary caught an error:', thrown, info);
    const stack = thrown instanceof Error ? thrown.stack : undefined;
    logger.logError(`render_failure: ${messageOf(thrown)}`, stack, 'ErrorBoundary');
    void reportCrash(messageOf(thrown), info.componentStack);
  }

  override render(): ReactNode {
    const { failure } = this.state;
    return failure ? <CrashScreen failure={String(failure.thrown)} /> : this.props.children;
  }
}

const messageOf = (thrown: unknown) => (thrown instanceof Error ? thrown.message : String(thrown));

type CrashText = 'crashTitle' | 'crashBody' | 'restartApp' | 'restartFailed' | 'restartFailedBody';

/** Falls back to English, as the lookup of texts may be what failed. */
function say(key: CrashText): string {
  try {
    return t(`alerts.${key}`) || en.alerts[key];
  } catch {
    return en.alerts[key];
  }
}

function CrashScreen({ failure }: { failure: string }) {
  useLanguage();

  const restart = () =>
    updates.reload().catch(() => showAlert(say('restartFailed'), say('restartFailedBody')));

  return (
    <ScrollView style={styles.screen} contentContainerStyle={styles.content}>
      <Text role="heading" style={styles.title}>
        {say('crashTitle')}
      </Text>
      <Text style={styles.body}>{say('crashBody')}</Text>
      <View style={styles.box}>
        <Text style={styles.failure}>{failure}</Text>
      </View>
      <Pressable role="button" onPress={restart} style={styles.button}>
        <Text style={styles.buttonText}>{say('restartApp')}</Text>
      </Pressable>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: Colors.white },
  content: { flexGrow: 1, justifyContent: 'center', gap: Spacing.md, padding: Spacing.lg },
  title: { fontSize: 24, fontWeight: '700', textAlign: 'center', color: Colors.textPrimary },
  body: { fontSize: 16, lineHeight: 24, textAlign: 'center', color: Colors.textSecondary },
  box: { padding: Spacing.md, borderRadius: Radius.md, backgroundColor: Colors.bgTertiary },
  failure: {
    fontFamily: Platform.select({ ios: 'Menlo', default: 'monospace' }),
    fontSize: 12,
    color: Colors.danger,
  },
  button: {
    minHeight: 52,
    justifyContent: 'center',
    alignItems: 'center',
    borderRadius: Radius.md,
    backgroundColor: Colors.black,
  },
  buttonText: { fontSize: 16, fontWeight: '700', color: Colors.white },
});
