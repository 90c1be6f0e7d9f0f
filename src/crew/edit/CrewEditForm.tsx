import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { USUAL_MINUTES } from '../../../supabase/functions/_shared/minutesOrUsual';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { FooterBar } from '@/app/ui/FooterBar';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useIsMounted } from '@/app/ui/useIsMounted';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { isIsoDay } from '@/core/businessDay';
import { humanizeDbError } from '@/core/dbErrors';
import { toast, toastError } from '@/core/dialogs';
import { localizedDay } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import { ServiceSelector } from '@/invoicing/lines/ServiceSelector';
import { loadPresets } from '@/jobs/editor/editorData';
import { JobNotesFields } from '@/jobs/fields/JobNotesFields';
import type { JobRow } from '@/jobs/job';
import { JobTimeVisits } from '@/timer/editor/JobTimeVisits';
import { getClientAverageOnSiteMinutes } from '@/timer/onSiteAverage';
import { type CrewEdit, crewEditOf, saveCrewEdit } from './crewEdit';

interface Props {
  job: JobRow;
  onClose: () => void;
  onUpdate: () => void;
}

const LONG_DAY = { weekday: 'long', day: 'numeric', month: 'long' } as const;

export function CrewEditForm({ job, onClose, onUpdate }: Props) {
  const texts = useTextStyles();
  const [edit, setEdit] = useState(() => crewEditOf(job));
  const [failure, setFailure] = useState('');
  const [isSaving, whileSaving] = useBusy();
  const isOpen = useIsMounted();
  // Crew see no prices.
  const { data: presets = [] } = useLoad(
    async () => (await loadPresets(true)).map((preset) => ({ ...preset, price: '' })),
    [],
  );
  const change = (fields: Partial<CrewEdit>) => setEdit((before) => ({ ...before, ...fields }));

  function changeService(service: string): void {
    const preset = presets.find(({ name }) => name === service);
    change({ service, ...(preset && { minutes: String(preset.duration ?? USUAL_MINUTES) }) });
  }

  const fail = (message: string) => (isOpen.current ? setFailure(message) : toastError(message));

  async function save(): Promise<void> {
    setFailure('');
    try {
      const written = await saveCrewEdit(job, edit);
      if (written === 'left') return;
      onUpdate();
      if (written === 'refused') return fail(t('phase3.bookingChanged'));
      if (written === 'queued') toast(t('alerts.savedOfflineSync'));
      // The member may be in another job's editor by now.
      if (isOpen.current) onClose();
    } catch (error) {
      fail(humanizeDbError(error));
    }
  }

  return (
    <>
      <KeyboardSafeScrollView contentContainerStyle={styles.form}>
        <Text style={texts.heading}>{job.clients?.name || t('quotes.unknownClient')}</Text>
        <Section title={t('crew.scheduledLabel')}>
          <Text style={texts.body}>
            {isIsoDay(job.scheduled_date) ? localizedDay(job.scheduled_date, LONG_DAY) : t('crew.noDate')}
          </Text>
        </Section>
        <ServiceSelector value={edit.service} presets={presets} onSelect={changeService} />
        <JobTimeVisits
          active
          hideWhenEmpty={job.status === 'pending'}
          jobId={job.id}
          scheduledDate={job.scheduled_date}
        />
        <Section title={t('crew.durationMinsLabel')}>
          <Field
            label={t('crew.durationMinsLabel')}
            placeholder={String(USUAL_MINUTES)}
            inputMode="numeric"
            maxLength={4}
            value={edit.minutes}
            onChangeText={(minutes) => change({ minutes })}
          />
          <UsualTime job={job} serviceType={edit.service} onUse={(minutes) => change({ minutes })} />
        </Section>
        <JobNotesFields
          visitNote={edit.note}
          onVisitNoteChange={(note) => change({ note })}
          clientNote={job.client_instructions || job.clients?.notes || null}
        />
      </KeyboardSafeScrollView>
      <FooterBar error={failure}>
        <Button label={t('crew.saveChangesButton')} busy={isSaving} onPress={() => void whileSaving(save)} />
      </FooterBar>
    </>
  );
}

interface UsualTimeProps {
  job: JobRow;
  serviceType: string;
  onUse: (minutes: string) => void;
}

/** Shows how long such visits to the client usually take. A tap fills in that time. */
function UsualTime({ job, serviceType, onUse }: UsualTimeProps) {
  const { client_id, property_id: propertyId = null } = job;
  const hasHelper = !!job.helper_id;
  const { data: usual } = useLoad(
    async () =>
      client_id ? getClientAverageOnSiteMinutes(client_id, { propertyId, serviceType, hasHelper }) : null,
    [client_id, propertyId, serviceType, hasHelper],
  );
  if (!usual) return null;
  const { avgMinutes: mins, samples } = usual;
  return (
    <LinkButton
      icon="stopwatch-outline"
      label={tPlural('crew.averageForClient', samples, { mins })}
      onPress={() => onUse(String(mins))}
    />
  );
}

const styles = StyleSheet.create({ form: { gap: Spacing.lg, padding: Spacing.md } });
