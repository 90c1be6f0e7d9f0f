import { useTheme } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { PhotosSheet } from '@/jobs/photos/PhotosSheet';
import { jobPhotosContext } from '@/jobs/photos/targets';
import { ActionSheet, type ActionSheetItem } from '@/app/ui/ActionSheet';
import { SKIP_REASONS, skipReasonLabel } from '../../../cards/cardStatus';
import type { HomeJob } from '../../types';

export type StopSheet = 'options' | 'skip' | 'photos';

interface Props {
  job: HomeJob;
  open: StopSheet | null;
  onOpen: (sheet: StopSheet | null) => void;
  /** True for an open stop whose card has no Skip button. */
  offersSkip: boolean;
  onSkip: (reason: string) => void;
  onEdit?: () => void;
  onTimeReview?: () => void;
}

export function StopSheets({ job, open, onOpen, offersSkip, onSkip, onEdit, onTimeReview }: Props) {
  const { warning, accent } = useTheme();
  const close = () => onOpen(null);
  const closing = (action: () => void) => () => {
    close();
    action();
  };

  function openPhotos(): void {
    logger.logEvent('route_card_photos_pressed', { itemId: job.id });
    onOpen('photos');
  }

  const options: (ActionSheetItem | false | undefined)[] = [
    offersSkip && {
      label: t('jobCard.overflow.skip'),
      icon: 'close-circle-outline',
      onPress: () => onOpen('skip'),
    },
    onTimeReview && { label: t('autoTime.jobTimes'), icon: 'time-outline', onPress: closing(onTimeReview) },
    onEdit && { label: t('jobCard.overflow.editJob'), icon: 'pencil', onPress: closing(onEdit) },
    { label: t('jobCard.overflow.photos'), icon: 'camera-outline', color: accent, onPress: openPhotos },
  ];
  const reasons = SKIP_REASONS.map((reason): ActionSheetItem => ({
    label: skipReasonLabel(reason),
    icon: 'close-circle-outline',
    iconColor: warning,
    onPress: closing(() => onSkip(reason)),
  }));

  return (
    <>
      <ActionSheet visible={open === 'options'} items={options.filter((item) => !!item)} onClose={close} />
      <ActionSheet
        visible={open === 'skip'}
        title={t('jobCard.whySkippingTitle')}
        items={reasons}
        onClose={close}
      />
      <PhotosSheet
        visible={open === 'photos'}
        target={job.id ? { jobId: job.id } : null}
        capInvoiceId={job.invoice_id}
        context={jobPhotosContext(job)}
        cameraMode="inApp"
        onClose={close}
      />
    </>
  );
}
