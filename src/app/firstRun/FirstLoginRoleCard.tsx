import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { getRegion } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { FirstRunCard } from './FirstRunCard';

const TEXTS = {
  crew: { title: 'phase9.crewWelcome', lines: ['phase9.crewLine1', 'phase9.crewLine2', 'phase9.crewLine3'] },
  office: {
    title: 'phase9.officeWelcome',
    lines: ['phase9.officeLine1', 'phase9.officeLine2', 'phase9.officeLine3'],
  },
} as const;

/** Welcomes crew and office members, until they have dismissed it. */
export function FirstLoginRoleCard({ role }: { role: 'crew' | 'office' }) {
  useLanguage();
  const { textPrimary } = useTheme();
  const userId = getCachedUserId();
  const key = userId && `tavrel.firstLoginRole.v1.${getRegion()}.${userId}.${role}`;
  const [dismissedKey, setDismissedKey] = useState<string | null>(null);
  const { data: isNew } = useLoad(
    async () => !!key && (await storage.get(key).catch(() => null)) !== SEEN,
    [key],
  );

  function dismiss(): void {
    setDismissedKey(key);
    if (key) storage.set(key, SEEN).catch(() => setDismissedKey(null));
  }
  if (!isNew || dismissedKey === key) return null;
  return (
    <View style={styles.place}>
      <FirstRunCard title={t(TEXTS[role].title)}>
        {TEXTS[role].lines.map((line) => (
          <Text key={line} style={[styles.text, { color: textPrimary }]}>
            {t(line)}
          </Text>
        ))}
        <Button label={t('common.gotIt')} onPress={dismiss} />
      </FirstRunCard>
    </View>
  );
}

const SEEN = 'dismissed';

const styles = StyleSheet.create({
  place: { marginHorizontal: Spacing.md, marginBottom: Spacing.md },
  text: { fontSize: 16, lineHeight: 22 },
});
