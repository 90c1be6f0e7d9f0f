import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { PickRow } from '@/app/ui/PickRow';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { periodRange, REPORT_PERIODS, type ReportPeriod, validRange } from './periodRange';

export function periodName(period: ReportPeriod): string {
  if (period === 'this_year') return t('phase7.thisYear');
  if (period === 'last_year') return t('phase7.lastYear');
  return period === 'custom' ? t('phase7.custom') : t('phase7.quarter', { number: period.slice(1) });
}

interface Props {
  period: ReportPeriod;
  /** The period's days, in words. */
  days?: string;
  onChoose: (period: ReportPeriod) => void;
}

/** A button with the period's name, which opens a sheet of all periods. */
export function PeriodChoice({ period, days, onChoose }: Props) {
  const { textSecondary } = useTheme();
  const [isOpen, setIsOpen] = useState(false);
  const name = `${t('phase7.period')}: ${periodName(period)}`;
  return (
    <>
      <Button
        variant="quiet"
        icon="chevron-down"
        label={days ? `${name} · ${days}` : name}
        onPress={() => setIsOpen(true)}
      />
      <Sheet visible={isOpen} title={t('phase7.period')} onClose={() => setIsOpen(false)}>
        <View role="radiogroup" aria-label={t('phase7.period')} style={styles.choices}>
          {REPORT_PERIODS.map((each) => (
            <PickRow
              key={each}
              leading={<Icon name="calendar-outline" size={20} color={textSecondary} />}
              title={periodName(each)}
              isChosen={each === period}
              onPress={() => {
                onChoose(each);
                setIsOpen(false);
              }}
            />
          ))}
        </View>
      </Sheet>
    </>
  );
}

interface DatesProps {
  first: string;
  last: string;
  onFirst: (typed: string) => void;
  onLast: (typed: string) => void;
}

export function CustomDates({ first, last, onFirst, onLast }: DatesProps) {
  const texts = useTextStyles();
  const isValid = validRange(periodRange('custom', 1, 'UTC', first, last)) !== null;
  const field = (label: string, value: string, onChange: (typed: string) => void) => (
    <>
      <Text style={texts.label}>{label}</Text>
      <Field label={label} placeholder={t('phase7.datePlaceholder')} value={value} onChangeText={onChange} />
    </>
  );
  return (
    <SettingsGroup padded>
      <Text style={texts.quiet}>{t('phase7.customHint')}</Text>
      {field(t('phase7.startDate'), first, onFirst)}
      {field(t('phase7.endDate'), last, onLast)}
      {isValid ? null : <Text style={texts.hint}>{t('phase7.enterValidRange')}</Text>}
    </SettingsGroup>
  );
}

const styles = StyleSheet.create({ choices: { gap: Spacing.sm } });
