import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Colors, Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useBusinessId } from '@/app/useBusinessId';
import { getCachedCountry } from '@/core/identity';
import { TaxSnapshotModal } from '@/tax/snapshot/TaxSnapshotModal';
import { QuickAddModal } from '../QuickAddModal';
import { fetchGalleryEntries, type GalleryEntry } from './galleryData';

/** For developers: opens the wizard on accepted seasons, without the way there, and a sheet that is switched off. */
export function WizardGallery() {
  const businessId = useBusinessId();
  const { data: found = [], failure, reload } = useLoad(() => fetchGalleryEntries(businessId), [businessId]);
  const [opened, setOpened] = useState<GalleryEntry>();
  const [isTaxOpen, setIsTaxOpen] = useState(false);

  return (
    <View style={styles.screen}>
      <AppHeader title="Wizard gallery" />
      <InlineError variant="banner" message={failure} />
      <ScrollView contentContainerStyle={styles.list}>
        <Button variant="quiet" label="Tax snapshot" onPress={() => setIsTaxOpen(true)} />
        {found.map((entry) => (
          <Button key={entry.label} variant="quiet" label={entry.label} onPress={() => setOpened(entry)} />
        ))}
      </ScrollView>
      <QuickAddModal
        {...opened?.mode}
        visible={!!opened}
        country={getCachedCountry() ?? undefined}
        onClose={() => setOpened(undefined)}
        onSuccess={() => {
          setOpened(undefined);
          void reload();
        }}
      />
      <TaxSnapshotModal visible={isTaxOpen} onClose={() => setIsTaxOpen(false)} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: Colors.bgCanvas },
  list: { gap: Spacing.sm, padding: Spacing.md },
});
