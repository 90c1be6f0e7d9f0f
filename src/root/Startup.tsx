import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { t } from '@/i18n/messages';
import { boldText, Spacing } from '@/app/ui/theme';

// Screens for users who can't enter the app, or not yet.

export const PlainScreen = ({ children }: { children: ReactNode }) => (
  <View style={styles.screen}>{children}</View>
);

interface FontProps {
  /** While false, the system's font is used. */
  hasFonts: boolean;
}

interface ButtonProps extends FontProps {
  label: string;
  onPress: () => void;
}

export const PlainButton = ({ label, hasFonts, onPress }: ButtonProps) => (
  <Pressable
    role="button"
    onPress={onPress}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    <Text style={[styles.text, styles.label, !hasFonts && styles.systemFont]}>{label}</Text>
  </Pressable>
);

/** Shown while the app starts or signs somebody in. */
export const StartingScreen = ({ hasFonts }: FontProps) => (
  <PlainScreen>
    <ActivityIndicator size="large" color="black" />
    <Text style={[styles.text, !hasFonts && styles.systemFont]}>{t('common.loadingTavrel')}</Text>
  </PlainScreen>
);

/** The phone's record of the account's region couldn't be read, or the members' screens couldn't be loaded. */
export const StartFailedScreen = ({ hasFonts, onRetry }: FontProps & { onRetry: () => void }) => (
  <PlainScreen>
    <Text role="alert" style={[styles.text, !hasFonts && styles.systemFont]}>
      {t('auth.regionalServerUnavailable')}
    </Text>
    <PlainButton label={t('common.retry')} hasFonts={hasFonts} onPress={onRetry} />
  </PlainScreen>
);

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.md,
    padding: Spacing.xl,
    backgroundColor: 'white',
  },
  text: { ...boldText(17), textAlign: 'center', color: 'black' },
  systemFont: { fontFamily: undefined },
  button: {
    minHeight: 48,
    justifyContent: 'center',
    marginTop: Spacing.sm,
    paddingHorizontal: Spacing.xl,
    borderRadius: 999,
    backgroundColor: 'black',
  },
  pressed: { opacity: 0.7 },
  label: { color: 'white' },
});
