import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { RetryRow } from '@/app/ui/RetryRow';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { t } from '@/i18n/messages';
import { type ClientProperty, fetchClientPropertiesStrict } from '../../properties/properties';
import { PropertyEditorModal } from '../../properties/PropertyEditorModal';
import { addressColumns } from '../../saving/record';
import { defaultPhoneOf } from '../contactText';
import type { ClientForm } from '../useAddClientForm';
import { placeOf } from '../values';
import { Hint, Labelled } from './FormField';

/** A stored client's further addresses. Each is saved by its own editor, not with the form. */
export function PropertiesBox({ form }: { form: ClientForm }) {
  const styles = useThemedStyles(makeStyles);
  const { clientId } = form.opening;
  const {
    data: properties,
    failure,
    reload,
  } = useLoad(() => fetchClientPropertiesStrict(clientId), [clientId]);
  const [editor, setEditor] = useState({ visible: false, property: null as ClientProperty | null });
  const edit = (property: ClientProperty | null) => setEditor({ visible: true, property });

  const { values } = form;
  const main = addressColumns(values);
  const { phones, email } = values;

  return (
    <View style={styles.box}>
      <View style={styles.header}>
        <View style={styles.texts}>
          <Labelled label={t('clientForm.properties')} />
          <Hint>{t('clientForm.propertiesHint')}</Hint>
        </View>
        <LinkButton icon="add" label={t('common.add')} onPress={() => edit(null)} />
      </View>
      {properties?.map((property) => (
        <PropertyRow key={property.id} property={property} onPress={() => edit(property)} />
      ))}
      {failure ? <RetryRow message={t('phase5.propertiesLoadFailed')} onRetry={reload} /> : null}
      {properties?.length || failure ? null : (
        <View style={styles.row}>{properties ? <Hint>{t('clientForm.noProperties')}</Hint> : null}</View>
      )}
      <PropertyEditorModal
        {...editor}
        clientId={clientId}
        initialAddress={main.address_text ? main : null}
        biasLocation={placeOf(editor.property) ?? placeOf(values) ?? form.operatorLoc}
        clientContact={{ phone: defaultPhoneOf(phones)?.phone, phones, email }}
        firstPropertyId={properties?.[0]?.id}
        country={form.operatorCountry}
        onSaved={reload}
        onClose={() => setEditor((shown) => ({ ...shown, visible: false }))}
      />
    </View>
  );
}

function PropertyRow({ property, onPress }: { property: ClientProperty; onPress: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.dimmed]}
    >
      <View style={styles.texts}>
        {property.label ? (
          <Text numberOfLines={1} style={styles.label}>
            {property.label}
          </Text>
        ) : null}
        <Text numberOfLines={1} style={styles.address}>
          {property.address_text}
        </Text>
      </View>
      <Icon name="chevron-forward" size={18} color={styles.address.color} />
    </Pressable>
  );
}

const line = { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm } as const;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: { paddingHorizontal: Spacing.md, borderRadius: Radius.md, backgroundColor: colors.bgTertiary },
    header: { ...line, paddingVertical: 12 },
    row: {
      ...line,
      minHeight: 52,
      paddingVertical: Spacing.sm,
      borderTopWidth: 1,
      borderTopColor: colors.border,
    },
    texts: { flex: 1, gap: 2 },
    label: { ...boldText(16), color: colors.textPrimary },
    address: { fontSize: 15, color: colors.textSecondary },
    dimmed: { opacity: 0.5 },
  });
