import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import { Button } from '@/app/ui/Button';
import { Colors, Spacing } from '@/app/ui/theme';
import { TaxSnapshotModal } from '@/tax/snapshot/TaxSnapshotModal';

/** For developers: opens what no screen of this build leads to. */
export function DeveloperMenu() {
  const [isTaxOpen, setIsTaxOpen] = useState(false);
  return (
    <View style={styles.screen}>
      <AppHeader title="Gallery" />
      <View style={styles.list}>
        <Button variant="quiet" label="Tax snapshot" onPress={() => setIsTaxOpen(true)} />
      </View>
      <TaxSnapshotModal visible={isTaxOpen} onClose={() => setIsTaxOpen(false)} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: Colors.bgCanvas },
  list: { padding: Spacing.md },
});
