import { StyleSheet } from 'react-native';
import { Button } from '@/app/ui/Button';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { Spacing } from '@/app/ui/theme';
import { getBusinessToday } from '@/core/businessDay';
import { t } from '@/i18n/messages';
import { FooterBar } from '@/app/ui/FooterBar';
import { StepPage } from './StepPage';

interface Props {
  /** "2025-04-10" */
  date: string;
  setDate: (date: string) => void;
  loading: boolean;
  onSave: () => void;
  onBack: () => void;
}

export function StepExpenseDate({ date, setDate, loading, onSave, onBack }: Props) {
  const today = getBusinessToday();
  const saveLabel = date === today ? t('expenses.todaySaveButton') : t('common.save');
  return (
    <StepPage
      title={t('expenses.whenWasThisExpense')}
      footer={
        <FooterBar style={styles.buttons}>
          <Button
            label={loading ? t('expenses.savingEllipsis') : saveLabel}
            disabled={loading}
            onPress={onSave}
          />
          <Button variant="quiet" label={t('common.back')} disabled={loading} onPress={onBack} />
        </FooterBar>
      }
    >
      <MonthCalendar selected={date} maxDate={today} onSelect={setDate} />
    </StepPage>
  );
}

const styles = StyleSheet.create({ buttons: { gap: Spacing.sm } });
