import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { FooterBar } from '@/app/ui/FooterBar';
import { InlineError } from '@/app/ui/InlineError';
import { ProgressBar } from '@/app/ui/ProgressBar';
import { t, tPlural } from '@/i18n/messages';
import { notPutBackLine, notChangedLine } from '../texts';
import type { FrequencyChange } from '../types';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { Bullets, Page } from './parts';
import { useSheetStyles } from './styles';

interface Props {
  flow: ChangeFrequencyFlowState;
  change: FrequencyChange;
}

export function ProgressView({ flow, change }: Props) {
  const styles = useSheetStyles();
  const Status = { running: Running, paused: Paused, finished: Finished }[change.status];
  const notChanged = flow.detail?.items?.filter((item) => item.status === 'not_changed') ?? [];
  return (
    <>
      <Page>
        <Status flow={flow} change={change} />
        {notChanged.length ? (
          <View style={styles.group}>
            <Text role="heading" style={styles.label}>
              {tPlural('changeFrequency.notChangedResult', notChanged.length)}
            </Text>
            <Bullets lines={notChanged.map(notChangedLine)} />
          </View>
        ) : null}
      </Page>
      <FooterBar error={flow.actionError}>
        <Actions flow={flow} change={change} />
        <Button variant="quiet" label={t('common.done')} onPress={flow.close} />
      </FooterBar>
    </>
  );
}

function Running({ flow, change }: Props) {
  const styles = useSheetStyles();
  const { total, changed } = change;
  const done = changed + change.not_changed + change.put_back;
  return (
    <>
      <Text role="heading" style={styles.heading}>
        {t('changeFrequency.progress', { done, total })}
      </Text>
      <ProgressBar percent={total ? Math.round((done / total) * 100) : 0} />
      <Text style={styles.quiet}>
        {t(change.pausing ? 'changeFrequency.pausing' : 'changeFrequency.leaveHint')}
      </Text>
      {flow.connectionLost ? (
        <InlineError variant="banner" message={t('changeFrequency.connectionLost', { changed })} />
      ) : null}
    </>
  );
}

function pausedText({ paused_reason, changed, waiting }: FrequencyChange): string {
  if (paused_reason === 'no_permission') return t('changeFrequency.pausedNoPermission');
  if (paused_reason === 'error') return t('changeFrequency.pausedError');
  return t('changeFrequency.paused', { changed, waiting });
}

function Paused({ change }: Props) {
  const styles = useSheetStyles();
  return (
    <>
      <Text role="heading" style={styles.warningLabel}>
        {pausedText(change)}
      </Text>
      <Text style={styles.quiet}>{t('changeFrequency.finishHereSub')}</Text>
    </>
  );
}

function Finished({ flow: { putBackNote, keptItems, notified }, change: { changed, put_back } }: Props) {
  const styles = useSheetStyles();
  // `putBackNote` is missing if the jobs were put back before the sheet was opened.
  const putBack = putBackNote?.done ?? (put_back || null);
  return (
    <>
      {changed ? (
        <Text role="heading" style={styles.successHeading}>
          {tPlural('changeFrequency.done', changed)}
        </Text>
      ) : null}
      {putBack !== null ? (
        <Text style={styles.title}>{tPlural('changeFrequency.putBackDone', putBack)}</Text>
      ) : null}
      {keptItems.length ? (
        <View style={styles.group}>
          <Text style={styles.warningLabel}>{tPlural('changeFrequency.putBackKept', keptItems.length)}</Text>
          <Bullets lines={keptItems.map(notPutBackLine)} />
        </View>
      ) : null}
      {notified.length ? (
        <Text style={styles.body}>{t('changeFrequency.notified', { names: notified.join(', ') })}</Text>
      ) : null}
      {changed ? <Text style={styles.quiet}>{t('changeFrequency.optimiseHint')}</Text> : null}
    </>
  );
}

function Actions({ flow, change: { status, paused_reason, waiting, changed } }: Props) {
  const { busy } = flow;
  const kept = flow.keptItems.length;
  if (status === 'running')
    return <Button variant="warning" label={t('changeFrequency.pause')} busy={busy} onPress={flow.pause} />;
  if (status === 'paused') {
    return (
      <>
        {waiting > 0 && paused_reason !== 'no_permission' ? (
          <Button
            label={tPlural('changeFrequency.continueRest', waiting)}
            busy={busy}
            onPress={flow.continueRest}
          />
        ) : null}
        <Button
          variant="info"
          label={t('changeFrequency.finishHere')}
          busy={busy}
          onPress={flow.finishHere}
        />
      </>
    );
  }
  return (
    <>
      {changed > kept ? (
        <Button
          variant="warning"
          label={t('changeFrequency.putBack')}
          busy={busy}
          onPress={flow.putBackAll}
        />
      ) : null}
      {kept ? (
        <Button
          label={tPlural('changeFrequency.changeKeptBack', kept)}
          busy={busy}
          onPress={flow.changeKeptBack}
        />
      ) : null}
    </>
  );
}
