import { useEffect, useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

const PAUSE_MS = 300;

/** Keeps the text to itself until the typing pauses, so that a key draws nothing but the box. */
export function SearchBox({ onSearch }: { onSearch: (query: string) => void }) {
  const { textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [text, setText] = useState('');

  useEffect(() => {
    const timer = setTimeout(() => onSearch(text.trim()), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text, onSearch]);

  return (
    <View style={styles.box}>
      <TextInput
        aria-label={t('clients.search')}
        placeholder={t('clients.search')}
        placeholderTextColor={textSecondary}
        autoCorrect={false}
        autoCapitalize="none"
        enterKeyHint="search"
        value={text}
        onChangeText={setText}
        style={styles.input}
      />
      <View style={styles.glass}>
        <Icon name="search" size={20} color={textSecondary} />
      </View>
      {text ? (
        <IconButton
          icon="close-circle"
          size={20}
          color={textSecondary}
          label={t('common.close')}
          onPress={() => setText('')}
          style={styles.clear}
        />
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: { justifyContent: 'center', marginHorizontal: Spacing.md, marginBottom: Spacing.sm },
    input: {
      minHeight: 48,
      paddingLeft: 42,
      paddingRight: 48,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
      fontSize: 16,
      color: colors.textPrimary,
      backgroundColor: colors.bgCard,
    },
    glass: { position: 'absolute', left: 14, pointerEvents: 'none' },
    clear: { position: 'absolute', right: 0 },
  });
