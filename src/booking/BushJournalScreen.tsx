import { FlatList, StyleSheet, Text, View } from 'react-native';
import type { ScreenProps } from '@/app/navigation/routes';
import { toastError } from '@/core/dialogs';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon } from '@/app/ui/Icon';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { Spacing, useTheme } from '@/app/ui/theme';
import { TitledScreen } from '@/app/header/TitledScreen';
import { toneColors } from '@/app/ui/tones';
import { isNetReachable } from '@/core/net';
import { t } from '@/i18n/messages';
import { network } from '@/platform/network';
import { type BushNote, noteToBookingSeed } from './notes/journal';
import { NoteCard } from './notes/NoteCard';
import { NoteForm } from './notes/NoteForm';
import { useNotes } from './notes/useNotes';

/** Possible jobs can be noted here without a network, and booked from here once the phone is online. */
export function BushJournalScreen({ navigation }: ScreenProps<'BushJournal'>) {
  const { notes, queuedIds, isLoaded, isOnline, failure, save, remove } = useNotes();

  async function convert(note: BushNote): Promise<void> {
    if (await network.read().then(isNetReachable, () => isOnline)) {
      navigation.navigate('Home', { bushData: noteToBookingSeed(note) }, { pop: true });
    } else toastError(`${t('bush.stillOffline')} — ${t('bush.stillOfflineBody')}`);
  }

  return (
    <TitledScreen titleKey="bush.title">
      <KeyboardSafeView>
        <Banner isOnline={isOnline} />
        <FlatList
          data={notes}
          keyExtractor={(note) => note.id}
          renderItem={({ item }) => (
            <NoteCard
              note={item}
              isQueued={queuedIds.has(item.id)}
              isOnline={isOnline}
              onConvert={() => convert(item)}
              onDelete={() => remove(item)}
            />
          )}
          ListEmptyComponent={isLoaded ? <EmptyState text={t('bush.noNotesYet')} /> : undefined}
          keyboardShouldPersistTaps="handled"
          style={styles.list}
          contentContainerStyle={styles.notes}
        />
        <NoteForm failure={failure} onSave={save} />
      </KeyboardSafeView>
    </TitledScreen>
  );
}

function Banner({ isOnline }: { isOnline: boolean }) {
  const { color, backgroundColor } = toneColors(useTheme(), isOnline ? 'primary' : 'warning');
  return (
    <View aria-live="polite" style={[styles.banner, { backgroundColor }]}>
      <Icon name={isOnline ? 'phone-portrait-outline' : 'cloud-offline-outline'} size={20} color={color} />
      <Text style={[styles.bannerText, { color }]}>
        {t(isOnline ? 'bush.tapArrowConvert' : 'bush.offlineModeSaveSync')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: Spacing.md,
    paddingVertical: 10,
  },
  bannerText: { flex: 1, fontSize: 14, lineHeight: 19 },
  list: { flex: 1 },
  notes: { flexGrow: 1, gap: Spacing.sm, padding: Spacing.md },
});
