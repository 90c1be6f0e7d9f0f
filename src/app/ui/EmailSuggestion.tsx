import { Pressable, StyleSheet, Text } from 'react-native';
import { t } from '@/i18n/messages';
import { Colors, boldText } from './theme';

interface Props {
  /** The corrected address: `suggestEmailCorrection` finds it. */
  suggestion: string;
  onAccept: () => void;
}

export function EmailSuggestion({ suggestion, onAccept }: Props) {
  const text = t('common.didYouMeanEmail', { email: suggestion });
  return (
    <Pressable role="button" aria-label={text} onPress={onAccept} style={styles.line}>
      <Text style={styles.text}>{text}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  line: { minHeight: 48, justifyContent: 'center', alignSelf: 'flex-start' },
  text: { ...boldText(14), color: Colors.primary, textDecorationLine: 'underline' },
});
