import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { AddressSearchModal } from '../../address/AddressSearchModal';
import type { ClientForm } from '../useAddClientForm';
import { type ClientValues, placeOf } from '../values';
import { FieldButton } from './FieldButton';
import { Labelled } from './FormField';

export function AddressSection({ form }: { form: ClientForm }) {
  const styles = useThemedStyles(makeStyles);
  const { values, change, setSearchModalVisible } = form;
  const { address, noFixedAddress } = values;
  const toggle = () =>
    change(
      noFixedAddress
        ? { noFixedAddress: false }
        : { noFixedAddress: true, address: '', lat: null, lng: null },
    );

  return (
    <View>
      <Labelled label={t('clientForm.address')}>
        {noFixedAddress ? null : (
          <FieldButton
            icon="location-outline"
            text={address || t('clientForm.searchAddress')}
            isEmpty={!address}
            onPress={() => setSearchModalVisible(true)}
          />
        )}
      </Labelled>
      <Pressable role="checkbox" aria-checked={noFixedAddress} onPress={toggle} style={styles.check}>
        <Icon name={noFixedAddress ? 'checkbox' : 'square-outline'} size={24} color={styles.text.color} />
        <Text style={styles.text}>{t('clientForm.noFixedAddress')}</Text>
      </Pressable>
      <AddressSearchModal
        visible={form.searchModalVisible}
        biasLocation={form.operatorLoc}
        country={form.operatorCountry}
        allowManualFallback
        onSelect={(chosen) => {
          change({ address: chosen.address, lat: chosen.lat, lng: chosen.lng });
          setSearchModalVisible(false);
        }}
        onClose={() => setSearchModalVisible(false)}
      />
    </View>
  );
}

export function MapTip({ values }: { values: ClientValues }) {
  const styles = useThemedStyles(makeStyles);
  if (values.noFixedAddress || !values.address.trim() || placeOf(values)) return null;
  return <Text style={styles.tip}>{t('clientForm.mapTip')}</Text>;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    check: {
      minHeight: 48,
      marginBottom: -Spacing.sm,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
    },
    text: { flex: 1, fontSize: 15, color: colors.textPrimary },
    tip: {
      padding: 12,
      borderRadius: Radius.md,
      fontSize: 14,
      lineHeight: 19,
      color: colors.primaryDark,
      backgroundColor: colors.infoBg,
    },
  });
