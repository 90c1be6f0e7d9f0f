import { useState } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import type { JobToEdit } from './edit';
import { FullForm } from './ui/FullForm';
import { ServiceView } from './ui/ServiceView';
import { useJobEditor } from './useJobEditor';

interface Props {
  visible: boolean;
  /** Pass the same object while the editor is open: with another one, the user's changes are lost. */
  job: JobToEdit | null;
  onClose: () => void;
  /** Called when the job was changed or deleted. */
  onUpdate: () => void;
  onReschedule?: () => void;
  onNavigateToDate?: (date: string) => void;
}

export function EditJobModal({ visible, job, ...props }: Props) {
  const [opening, setOpening] = useState({ visible: false, job, count: 0 });
  // While the sheet closes, it still shows its job.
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

function Editor(props: Omit<Props, 'visible'> & { job: JobToEdit }) {
  const editor = useJobEditor(props);
  const [isWhole, setWhole] = useState(false);
  return isWhole || !editor.isBusinessSide || editor.isPricingLocked ? (
    <FullForm editor={editor} {...props} />
  ) : (
    <ServiceView editor={editor} onShowAll={() => setWhole(true)} />
  );
}
