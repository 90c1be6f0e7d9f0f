import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { FooterBar } from '@/app/ui/FooterBar';
import { t, tPlural } from '@/i18n/messages';
import { TARGETS_MORE, TARGETS_PRIMARY } from '../intervals';
import { joinWithDots, everyLabel, plannedLine } from '../texts';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { ChoiceRow, Page, type Folds } from './parts';
import { useSheetStyles } from './styles';

const EXAMPLES = 3;

const FIT_TITLES = {
  forward: 'changeFrequency.fitForward',
  out: 'changeFrequency.fitOut',
  mixed: 'changeFrequency.fitMixed',
} as const;

export function FrequencyView({ flow, folds }: { flow: ChangeFrequencyFlowState; folds: Folds }) {
  const styles = useSheetStyles();
  const { target, rule, plan } = flow;
  const showsMore = folds.isOpen('moreTargets') || TARGETS_MORE.some((name) => name === target);
  const moved = plan?.items.filter((item) => item.plannedDate !== item.candidate.next_date) ?? [];
  return (
    <>
      <Page>
        <Text role="heading" style={styles.title}>
          {tPlural('changeFrequency.frequencyTitle', flow.selectedCandidates.length)}
        </Text>
        <ChipRow>
          {[...TARGETS_PRIMARY, ...(showsMore ? TARGETS_MORE : [])].map((name) => (
            <Chip
              key={name}
              label={joinWithDots(
                everyLabel(name),
                name === flow.suggested && t('changeFrequency.suggested'),
              )}
              selected={name === target}
              onPress={() => flow.setTarget(name)}
            />
          ))}
          {showsMore ? null : (
            <Chip label={t('changeFrequency.more')} onPress={() => folds.toggle('moreTargets')} />
          )}
        </ChipRow>
        <Text role="heading" style={styles.title}>
          {t('changeFrequency.nextVisitsTitle')}
        </Text>
        <View role="radiogroup" aria-label={t('changeFrequency.nextVisitsTitle')} style={styles.group}>
          <ChoiceRow
            role="radio"
            title={t(FIT_TITLES[flow.direction])}
            checked={rule === 'fit'}
            onPress={() => flow.setRule('fit')}
          >
            <Text style={styles.hint}>{t('changeFrequency.fitSub')}</Text>
          </ChoiceRow>
          <ChoiceRow
            role="radio"
            title={t('changeFrequency.keepDates')}
            checked={rule === 'keep'}
            onPress={() => flow.setRule('keep')}
          >
            <Text style={styles.hint}>{t('changeFrequency.keepDatesSub')}</Text>
          </ChoiceRow>
        </View>
        <View style={styles.group}>
          {moved.slice(0, EXAMPLES).map((item) => (
            <Text key={item.candidate.head_job_id} style={styles.quiet}>
              {plannedLine(item)}
            </Text>
          ))}
        </View>
      </Page>
      <FooterBar>
        <Button
          label={t('changeFrequency.checkButton')}
          disabled={!plan}
          busy={flow.busy}
          onPress={flow.goCheck}
        />
      </FooterBar>
    </>
  );
}
