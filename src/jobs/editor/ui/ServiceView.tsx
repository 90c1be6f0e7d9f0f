import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Spacing, useTheme } from '@/app/ui/theme';
import { StepServiceDetails } from '../../fields/StepServiceDetails';
import { t } from '@/i18n/messages';
import { cadenceFrequencyOf, isByQuantity } from '../edit';
import type { JobEditor } from '../useJobEditor';
import { ClientName } from './ClientName';
import { NotesSection } from './NotesSection';
import { VisitPrice } from './PricingSection';

interface Props {
  editor: JobEditor;
  onShowAll: () => void;
}

/** What is changed most often: the work, its price and length, and the notes. */
export function ServiceView({ editor, onShowAll }: Props) {
  const { job, edit, change, problems } = editor;
  const { border } = useTheme();
  return (
    <View style={styles.view}>
      <InlineError variant="banner" message={problems.banner} />
      <View style={[styles.client, { borderBottomColor: border }]}>
        <ClientName job={job} />
      </View>
      <StepServiceDetails
        serviceName={edit.serviceName}
        setService={(serviceName) => change({ serviceName })}
        duration={edit.length}
        setDuration={(length) => change({ length })}
        lines={edit.lines}
        setLines={editor.changeLines}
        presets={editor.presets}
        byQuantity={isByQuantity(job)}
        cadenceFrequency={cadenceFrequencyOf(editor)}
        onPrimaryServicePicked={(minutes) => editor.takeServiceLength(minutes)}
        onNext={() => void editor.save()}
        nextLabel={t('common.save')}
        isBusy={editor.isSaving}
        hideBack
        confirmZeroPrice={false}
        showServiceChips={false}
        addToWork={editor.addToWork}
        notesSlot={
          <>
            <VisitPrice editor={editor} />
            <NotesSection editor={editor} />
          </>
        }
      >
        <Button
          variant="quiet"
          icon="chevron-forward"
          label={t('phase4.otherJobChanges')}
          onPress={onShowAll}
        />
      </StepServiceDetails>
    </View>
  );
}

const styles = StyleSheet.create({
  view: { flex: 1 },
  client: { padding: Spacing.md, borderBottomWidth: 1 },
});
