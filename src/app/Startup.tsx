import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { t } from '@/i18n/messages';
import { boldText, Spacing } from './ui/theme';

interface Props {
  hasFonts: boolean;
}

/** While it is being found out who is signed in. */
export const StartingScreen = ({ hasFonts }: Props) => (
  <View style={styles.screen}>
    <ActivityIndicator size="large" color="black" />
    <Text style={[styles.text, !hasFonts && styles.systemFont]}>{t('common.loadingTavrel')}</Text>
  </View>
);

/** The phone's record of the account's region couldn't be read. */
export const StartFailedScreen = ({ hasFonts, onRetry }: Props & { onRetry: () => void }) => (
  <View style={styles.screen}>
    <Text role="alert" style={[styles.text, !hasFonts && styles.systemFont]}>
      {t('auth.regionalServerUnavailable')}
    </Text>
    <Pressable role="button" onPress={onRetry} style={styles.button}>
      <Text style={[styles.text, styles.label, !hasFonts && styles.systemFont]}>{t('common.retry')}</Text>
    </Pressable>
  </View>
);

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.lg,
    padding: Spacing.xl,
    backgroundColor: 'white',
  },
  text: { ...boldText(17), textAlign: 'center', color: 'black' },
  systemFont: { fontFamily: undefined },
  button: {
    minHeight: 48,
    justifyContent: 'center',
    paddingHorizontal: Spacing.xl,
    borderRadius: 999,
    backgroundColor: 'black',
  },
  label: { color: 'white' },
});
