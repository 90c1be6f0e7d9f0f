/*
 * Lists the services of the price list, each with its name, badges and a line of figures, and ends
 * with a button to add one. It holds no state and saves nothing: a tap on a row, on the bin or on
 * the add button goes to the parent through the callbacks. The figures are put together by
 * `summaryOf` from the stored row.
 */
import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountText, currencySymbol } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import type { UserService } from '@/jobs/fields/services';
import { rowStyles } from '@/app/ui/SettingRow';

interface Props {
  services: readonly UserService[];
  onDeleteService: (service: UserService) => void;
  onAddServicePress: () => void;
  onEditService: (service: UserService) => void;
}

export const ServicesSection = memo(function ServicesSection(props: Props) {
  const { services, onDeleteService, onAddServicePress, onEditService } = props;
  // `memo` skips a render while the props are the same, and `t` is a plain call that can't cause
  // one. This hook is what lets the texts follow a change of language.
  useLanguage();
  const rows = useThemedStyles(rowStyles);
  const styles = useThemedStyles(makeStyles);
  // The bin stands beside the pressable row and not inside it, so that a tap on it doesn't also
  // open the service. Its label includes the service's name, which tells the bins apart for a
  // screen reader.
  return (
    <View>
      {services.map((service) => (
        <View key={service.id}>
          <View style={styles.service}>
            <Pressable
              role="button"
              onPress={() => onEditService(service)}
              style={({ pressed }) => [rows.row, styles.opener, pressed && rows.pressed]}
            >
              <View style={rows.words}>
                <View style={styles.name}>
                  <Text style={[rows.title, styles.title]}>{service.service_name}</Text>
                  {service.is_high_volume ? <Text style={styles.badge}>HV</Text> : null}
                  {service.is_unit_billing ? (
                    <Text style={styles.badge}>{t('settings.unitBadge')}</Text>
                  ) : null}
                </View>
                <Text style={rows.value}>{summaryOf(service)}</Text>
              </View>
            </Pressable>
            <IconButton
              icon="trash-outline"
              label={`${t('common.delete')}, ${service.service_name}`}
              color={styles.trash.color}
              onPress={() => onDeleteService(service)}
            />
          </View>
          <View style={rows.hairline} />
        </View>
      ))}
      <LinkButton
        icon="add"
        label={t('settings.addServicePreset')}
        onPress={onAddServicePress}
        style={styles.add}
      />
    </View>
  );
});

function summaryOf(service: UserService): string {
  const { default_price, duration_minutes, is_unit_billing, unit_line_items_template: lines } = service;
  // Without a price the currency symbol stands alone, so the line still begins with the place of
  // the price.
  const price = default_price === null ? currencySymbol() : amountText(default_price);
  const length = `${duration_minutes ?? ''}${t('common.minutesShort')}`;
  // The stored lines can be missing, so they are counted only if they are an array. A count of 0
  // becomes an empty text, which `filter` drops together with its separator: two lines give three
  // parts, none gives two.
  const count = is_unit_billing && Array.isArray(lines) ? lines.length : 0;
  return [price, length, count ? tPlural('settings.lineItemsCount', count) : ''].filter(Boolean).join(' · ');
}

/**
 * `trash` isn't used as a style; it carries the hint colour to the icon button. `flexShrink` lets
 * a long name wrap within the row.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    service: { flexDirection: 'row', alignItems: 'center' },
    opener: { flex: 1 },
    name: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.xs },
    title: { flexShrink: 1 },
    badge: {
      ...boldText(12),
      paddingHorizontal: 6,
      paddingVertical: 2,
      borderRadius: Radius.sm,
      color: colors.textSecondary,
      backgroundColor: colors.bgSecondary,
    },
    trash: { color: textStyles(colors).hint.color },
    add: { paddingHorizontal: 14 },
  });
