import { useState } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import type { EditedJob } from './edit';
import { FullForm } from './ui/FullForm';
import { ServiceView } from './ui/ServiceView';
import { useJobEditor } from './useJobEditor';

interface Props {
  visible: boolean;
  /** One record for as long as the editor is open: with another the user's changes are gone. */
  job: EditedJob | null;
  onClose: () => void;
  /** The job has changed, or is gone. */
  onUpdate: () => void;
  /** Leads to the choice of another day. */
  onReschedule?: () => void;
  /** Shows a day's run. */
  onNavigateToDate?: (date: string) => void;
}

/** One visit, to be changed or deleted, over the whole screen. */
export function EditJobModal({ visible, job, ...props }: Props) {
  const [opening, setOpening] = useState({ visible: false, job, count: 0 });
  // On its way out the sheet still shows its job.
  if (opening.visible !== visible || (visible && opening.job !== job)) {
    setOpening(visible ? { visible, job, count: opening.count + 1 } : { ...opening, visible });
  }
  return (
    <PageSheet
      isFullScreen
      reachesEdge
      visible={visible}
      title={t('jobCard.editJobHeader')}
      backLabel={t('common.cancel')}
      onClose={props.onClose}
    >
      {opening.job ? <Editor key={opening.count} {...props} job={opening.job} /> : null}
    </PageSheet>
  );
}

function Editor(props: Omit<Props, 'visible'> & { job: EditedJob }) {
  const editor = useJobEditor(props);
  const [isWhole, setWhole] = useState(false);
  return isWhole || !editor.isBusinessSide || editor.isPricingLocked ? (
    <FullForm editor={editor} {...props} />
  ) : (
    <ServiceView editor={editor} onShowAll={() => setWhole(true)} />
  );
}
