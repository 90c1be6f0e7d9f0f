import { StyleSheet, Text } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Section } from '@/app/ui/Section';
import { useTheme } from '@/app/ui/theme';
import { buildLocationOptions } from '@/clients/properties/properties';
import { t } from '@/i18n/messages';
import type { JobEditor } from '../useJobEditor';

/** Where the job is, for clients who have work done in several places. */
export function PlaceSection({ editor: { edit, change, places } }: { editor: JobEditor }) {
  const { textSecondary } = useTheme();
  if (!places?.further.length) return null;
  const options = buildLocationOptions(places.main, places.further);
  const address = options.find(({ id }) => id === edit.propertyId)?.address_text;
  return (
    <Section title={t('jobCard.locationLabel')}>
      <ChipRow label={t('jobCard.locationLabel')}>
        {options.map(({ id, label }) => (
          <Chip
            key={id}
            label={label}
            selected={id === edit.propertyId}
            onPress={() => change({ propertyId: id })}
          />
        ))}
      </ChipRow>
      {address ? <Text style={[styles.address, { color: textSecondary }]}>{address}</Text> : null}
    </Section>
  );
}

const styles = StyleSheet.create({ address: { fontSize: 15, lineHeight: 20 } });
