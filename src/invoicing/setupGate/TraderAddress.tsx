import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { AddressSearchModal } from '@/clients/address/AddressSearchModal';
import type { ChosenAddress } from '@/clients/address/places';
import { FieldButton } from '@/clients/form/ui/FieldButton';
import { t } from '@/i18n/messages';

interface Props {
  address?: string | null;
  country: string;
  onChange: (chosen: ChosenAddress) => void;
}

/** The address that British invoices name. */
export function TraderAddress({ address, country, onChange }: Props) {
  const texts = useTextStyles();
  const [isSearching, setIsSearching] = useState(false);
  return (
    <View style={styles.group}>
      <Text style={texts.label}>{t('firstRun.taxAddress')}</Text>
      <Text style={texts.hint}>{t('firstRun.taxAddressHint')}</Text>
      <FieldButton
        icon="search"
        text={address || t('settings.profileSearchAddressFallback')}
        isEmpty={!address}
        onPress={() => setIsSearching(true)}
      />
      <AddressSearchModal
        allowManualFallback
        visible={isSearching}
        country={country}
        onSelect={onChange}
        onClose={() => setIsSearching(false)}
      />
    </View>
  );
}

const styles = StyleSheet.create({ group: { gap: Spacing.sm } });
