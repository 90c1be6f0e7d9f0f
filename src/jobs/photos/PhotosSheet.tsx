import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { toastSuccess } from '@/core/dialogs';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { PhotosPanel } from './PhotosPanel';
import {
  invoicePhotoCapInvoiceId,
  invoicePhotoTarget,
  photoTargetKey,
  type JobOrInvoiceRow,
} from './targets';
import type { PhotoTarget } from './types';

interface Props {
  visible: boolean;
  /** A job, or a row that stands for an invoice. */
  job?: JobOrInvoiceRow | null;
  /** If set, this and `capInvoiceId` replace the target of `job`. */
  target?: PhotoTarget | null;
  capInvoiceId?: string | null;
  context?: 'invoice' | 'job';
  cameraMode?: 'system' | 'inApp';
  onClose: () => void;
  onChanged?: () => void;
}

export function PhotosSheet({
  visible,
  job,
  target: givenTarget,
  capInvoiceId: givenCapInvoiceId = null,
  context = 'invoice',
  cameraMode,
  onClose,
  onChanged,
}: Props) {
  const colors = useTheme();
  const isGiven = givenTarget !== undefined;
  const target = isGiven ? givenTarget : invoicePhotoTarget(job);
  const capInvoiceId = isGiven ? givenCapInvoiceId : invoicePhotoCapInvoiceId(job);
  const text = TEXTS[context];

  const opening = visible && target && photoTargetKey(target);
  const [added, setAdded] = useState({ opening, any: false });
  if (added.opening !== opening) setAdded({ opening, any: false });

  function close(): void {
    if (added.any) toastSuccess(t(text.added));
    setAdded({ opening, any: false });
    onClose();
  }

  return (
    <Sheet ownCloseButton visible={visible} title={t(text.title)} onClose={close}>
      <Text style={[styles.subtitle, { color: colors.textSecondary }]}>{t(text.subtitle)}</Text>
      <PhotosPanel
        target={target}
        capInvoiceId={capInvoiceId}
        context={context}
        variant="sheet"
        cameraMode={cameraMode}
        onAdded={() => setAdded({ opening, any: true })}
        onChanged={onChanged}
      />
      <Button label={t(added.any ? 'common.done' : 'common.close')} onPress={close} />
    </Sheet>
  );
}

const TEXTS = {
  invoice: {
    title: 'invoicePhotos.sheetTitle',
    subtitle: 'invoicePhotos.sheetSubtitle',
    added: 'invoicePhotos.added',
  },
  job: { title: 'photosSheet.jobTitle', subtitle: 'photosSheet.jobSubtitle', added: 'photosSheet.jobAdded' },
} as const;

const styles = StyleSheet.create({ subtitle: boldText(15) });
