import { useState } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import type { JobRow } from '@/jobs/job';
import { CrewEditForm } from './CrewEditForm';

interface Props {
  visible: boolean;
  /** Includes the `clients` row. */
  job: JobRow | null;
  onClose: () => void;
  onUpdate: () => void;
}

/** Lets a crew member change a job's service, length and note for this visit. */
export function OperatorEditJobModal({ visible, job, onClose, onUpdate }: Props) {
  // Each opening begins with the job as it is then.
  const [opening, setOpening] = useState({ visible, count: 0 });
  if (opening.visible !== visible) setOpening({ visible, count: opening.count + Number(visible) });
  return (
    <PageSheet
      reachesEdge
      visible={visible}
      title={t('crew.editJobTitle')}
      backLabel={t('common.cancel')}
      onClose={onClose}
    >
      {job ? <CrewEditForm key={opening.count} job={job} onClose={onClose} onUpdate={onUpdate} /> : null}
    </PageSheet>
  );
}
