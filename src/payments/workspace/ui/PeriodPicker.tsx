import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { getFilterOptions, type ListPeriod } from '@/tax/periods';

interface Props {
  visible: boolean;
  fyStartMonth: number;
  selected: ListPeriod;
  onSelect: (period: ListPeriod) => void;
  onClose: () => void;
}

export function PeriodPicker({ visible, fyStartMonth, selected, onSelect, onClose }: Props) {
  const { primary } = useTheme();
  const texts = useTextStyles();
  return (
    <Sheet closeButton title={t('invoices.selectPeriod')} visible={visible} onClose={onClose}>
      {getFilterOptions(fyStartMonth).map(({ id, label }) => (
        <Pressable
          key={id}
          role="radio"
          aria-checked={id === selected}
          onPress={() => {
            onSelect(id);
            onClose();
          }}
          style={styles.row}
        >
          <Text style={texts.body}>{label}</Text>
          {id === selected ? <Icon name="checkmark" size={22} color={primary} /> : null}
        </Pressable>
      ))}
    </Sheet>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
});
