import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon } from '@/app/ui/Icon';
import { Sheet } from '@/app/ui/Sheet';
import { SheetFooter } from '@/app/ui/SheetContent';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toastError } from '@/core/dialogs';
import { shortDayOnPhone } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { type AppUpdateNotice, useAppUpdates } from '@/app/help/appUpdates';

export function AppUpdatesModal() {
  const { updates, modalVisible, close } = useAppUpdates();
  const { primary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <Sheet
      closeButton
      scrollsItself
      visible={modalVisible}
      icon={<Icon name="sparkles-outline" size={22} color={primary} />}
      title={t('menu.whatsNew')}
      maxShare={0.8}
      onClose={close}
    >
      <ScrollView style={styles.list} contentContainerStyle={styles.notes}>
        {updates.map((note) => (
          <Note key={note.id} note={note} />
        ))}
        {updates.length ? null : <EmptyState text={t('menu.whatsNewEmpty')} />}
      </ScrollView>
      <SheetFooter>
        <Text style={styles.hint}>{t('menu.whatsNewRestartHint')}</Text>
        <Button label={t('common.gotIt')} onPress={close} />
      </SheetFooter>
    </Sheet>
  );
}

function Note({ note }: { note: AppUpdateNotice }) {
  const styles = useThemedStyles(makeStyles);
  const { title, body, published_at, cta_label: label, cta_url: url } = note;
  return (
    <View style={styles.note}>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      <Text style={styles.date}>{shortDayOnPhone(published_at)}</Text>
      <Text style={styles.body}>{body}</Text>
      {label && url ? (
        <Button
          variant="info"
          icon="open-outline"
          label={label}
          onPress={() => void follow(url, label)}
          style={styles.link}
        />
      ) : null}
    </View>
  );
}

async function follow(url: string, label: string): Promise<void> {
  if (!/^https:\/\//i.test(url)) return;
  try {
    await links.open(url);
  } catch {
    toastError(t('menu.whatsNewCtaFailed', { label }));
  }
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { flexShrink: 1 },
    notes: { gap: Spacing.lg, paddingVertical: Spacing.sm },
    note: { gap: Spacing.xs },
    title: textStyles(colors).label,
    date: { ...boldText(13), textTransform: 'uppercase', color: colors.textSecondary },
    body: textStyles(colors).body,
    link: { alignSelf: 'flex-start', marginTop: Spacing.xs },
    hint: textStyles(colors).hint,
  });
