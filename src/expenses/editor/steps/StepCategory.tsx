import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { FooterBar } from '@/app/ui/FooterBar';
import { StepTitle } from '@/app/ui/StepTitle';
import { ExpenseCategoryList } from '../ExpenseCategoryList';

interface Props {
  country: string | null;
  selected: string | null;
  suggested: string | null;
  /** A tap on a category ends the step. */
  onSelect: (key: string) => void;
  onSkip: () => void;
  onBack: () => void;
}

export const StepCategory = ({ onSkip, onBack, ...list }: Props) => (
  <View style={styles.step}>
    <View style={styles.heading}>
      <StepTitle title={t('expenses.categoryTitle')} hint={t('expenses.categoryHint')} />
    </View>
    <View style={styles.step}>
      <ExpenseCategoryList {...list} />
    </View>
    <FooterBar style={styles.buttons}>
      <Button variant="quiet" label={t('common.back')} onPress={onBack} style={styles.back} />
      <Button variant="quiet" label={t('expenses.categorySkip')} onPress={onSkip} style={styles.skip} />
    </FooterBar>
  </View>
);

const styles = StyleSheet.create({
  step: { flex: 1 },
  heading: { paddingHorizontal: Spacing.md, paddingTop: Spacing.md },
  buttons: { flexDirection: 'row', gap: Spacing.sm },
  back: { flex: 1 },
  skip: { flex: 2 },
});
