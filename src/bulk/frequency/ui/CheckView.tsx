import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { FooterBar } from '@/app/ui/FooterBar';
import { compareTexts } from '@/core/compareTexts';
import { t, tPlural } from '@/i18n/messages';
import { clientName, dayLine, everyLabel, plannedLine } from '../texts';
import type { FrequencyChangeDayLoad, FrequencyChangePlan } from '../types';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { OverDays } from './OverDays';
import { Bullets, ChoiceRow, Expander, Page, type Folds } from './parts';
import { useSheetStyles } from './styles';

const BUSIEST_DAYS = 3;

interface Props {
  flow: ChangeFrequencyFlowState;
  plan: FrequencyChangePlan;
  folds: Folds;
}

export function CheckView({ flow, plan, folds }: Props) {
  const styles = useSheetStyles();
  const { continuing, notChanging } = flow;
  const { items, earlier, same, later } = plan;
  const frequency = everyLabel(flow.target).toLowerCase();
  return (
    <>
      <Page>
        {continuing ? <Text style={styles.quiet}>{t('changeFrequency.continueCheck')}</Text> : null}
        <View style={styles.group}>
          <Text role="heading" style={styles.heading}>
            {tPlural('changeFrequency.headline', items.length, { frequency })}
          </Text>
          <Text style={styles.body}>{t('changeFrequency.nextVisitsLine', { earlier, same, later })}</Text>
          <Text style={styles.quiet}>{t('changeFrequency.sameWeekdays')}</Text>
        </View>
        {notChanging.length ? (
          <Expander
            label={tPlural('changeFrequency.notChanging', notChanging.length)}
            fold="notChanging"
            folds={folds}
          >
            <Bullets lines={notChanging.map(({ name, reason }) => `${name}: ${reason}`)} />
          </Expander>
        ) : null}
        {flow.nthChanges.length ? <NthChanges flow={flow} /> : null}
        <View>
          {plan.days.length ? <BusiestDays flow={flow} plan={plan} folds={folds} /> : null}
          <Expander
            label={t('changeFrequency.seeJobs')}
            openLabel={t('changeFrequency.hide')}
            fold="jobs"
            folds={folds}
          >
            <Bullets lines={items.map(plannedLine)} />
          </Expander>
        </View>
        {plan.overDays.length ? <OverDays flow={flow} plan={plan} /> : null}
      </Page>
      <FooterBar error={flow.actionError}>
        <Button
          label={tPlural(
            continuing ? 'changeFrequency.continueRest' : 'changeFrequency.changeButton',
            items.length,
          )}
          disabled={!flow.canChange}
          busy={flow.busy}
          onPress={flow.confirm}
        />
        {continuing ? (
          <Button variant="quiet" label={t('changeFrequency.backToChange')} onPress={flow.backToProgress} />
        ) : null}
      </FooterBar>
    </>
  );
}

function NthChanges({ flow }: Pick<Props, 'flow'>) {
  const styles = useSheetStyles();
  const { nthChanges, nthAck } = flow;
  const lines = nthChanges.flatMap(({ candidate, items }) =>
    items.map(({ label, every, fromWeeks, toWeeks }) =>
      t('changeFrequency.nthCadence', {
        name: clientName(candidate),
        item: label,
        every,
        from: fromWeeks,
        to: toWeeks,
      }),
    ),
  );
  return (
    <View style={styles.warningBox}>
      <Text style={styles.warningLabel}>{tPlural('changeFrequency.nthLine', nthChanges.length)}</Text>
      <Bullets lines={lines} />
      <ChoiceRow
        role="checkbox"
        title={t('changeFrequency.nthAck')}
        checked={nthAck}
        onPress={() => flow.setNthAck(!nthAck)}
      />
    </View>
  );
}

function BusiestDays({ flow, plan: { days }, folds }: Props) {
  const styles = useSheetStyles();
  const line = (day: FrequencyChangeDayLoad) => (
    <Text key={day.date + day.person} style={day.after > day.max ? styles.warning : styles.body}>
      {dayLine(day, flow.nameOf)}
    </Text>
  );
  return (
    <View style={styles.group}>
      <Text role="heading" style={styles.label}>
        {t('changeFrequency.busiestDays')}
      </Text>
      {days.slice(0, BUSIEST_DAYS).map(line)}
      <Expander
        label={t('changeFrequency.seeAllDays')}
        openLabel={t('changeFrequency.hide')}
        fold="allDays"
        folds={folds}
      >
        {[...days].sort((a, b) => compareTexts(a.date, b.date)).map(line)}
      </Expander>
    </View>
  );
}
