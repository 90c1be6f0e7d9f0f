import { useState } from 'react';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { PageSheet } from '@/app/ui/PageSheet';
import { useLoad } from '@/app/ui/useLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { SavedClient } from '@/clients/types';
import { t } from '@/i18n/messages';
import type { ContractChannel } from '../../../../supabase/functions/_shared/contracts/wire';
import type { ContractPlanSeed } from '../../types';
import type { SendOutcome } from '../contractActions';
import type { Contract } from '../contractRow';
import { prepareBusinessDetails } from './businessDetails';
import { ChooseStep } from './ChooseStep';
import { ReviewStep } from './ReviewStep';
import { TemplateStep } from './TemplateStep';
import { UploadStep } from './UploadStep';
import { useComposer } from './useComposer';

export interface ComposerProps {
  visible: boolean;
  client: SavedClient;
  /** The season or offer whose schedule and price the contract can take over. */
  plan: ContractPlanSeed | null;
  /** The draft to edit; null for a new contract. */
  existing: Contract | null;
  /** The season from whose sheet the editor was opened. */
  seasonId: string | null;
  /** The seasonal offer for which the contract is written. */
  originQuoteId: string | null;
  /** Whether `plan` describes an offer, not a season. Its id is then the quote's. */
  seedIsQuote?: boolean;
  onClose: () => void;
  onSaved: (draft: Contract) => void;
  onSent: (contract: Contract, channel: ContractChannel, sent: SendOutcome) => void;
}

/** The form is new each time the modal opens. */
export function ContractComposerModal(props: ComposerProps) {
  const { visible } = props;
  const [shown, setShown] = useState({ visible: false, openings: 0 });
  if (visible !== shown.visible) setShown({ visible, openings: shown.openings + (visible ? 1 : 0) });
  return shown.openings ? <OpenComposer key={shown.openings} {...props} /> : null;
}

function OpenComposer(props: ComposerProps) {
  const current = useStableCallback(() => props);
  const business = useLoad(
    async (isCurrent) => {
      const isOpen = () => isCurrent() && current().visible;
      const details = await prepareBusinessDetails(!!current().seedIsQuote, isOpen);
      if (!details && isOpen()) current().onClose();
      return details;
    },
    [current],
  );
  const composer = useComposer({ ...props, business });
  const { step, isUpload, isEditing, review, isReviewing } = composer;
  const isReview = step === 'review';
  return (
    <PageSheet
      isFullScreen
      visible={props.visible}
      title={t(isReview ? 'contracts.reviewTitle' : isEditing ? 'contracts.editTitle' : 'contracts.newTitle')}
      backLabel={t(composer.isFirstStep ? 'common.cancel' : 'common.back')}
      action={
        step === 'write' ? (
          <LinkButton label={t('contracts.review')} busy={isReviewing} onPress={review} />
        ) : null
      }
      onClose={composer.leave}
    >
      <InlineError variant="banner" message={composer.message} />
      {step === 'choose' ? <ChooseStep onChoose={composer.choose} /> : null}
      {step === 'write' && !isUpload ? <TemplateStep composer={composer} /> : null}
      {step === 'write' && isUpload ? <UploadStep composer={composer} /> : null}
      {isReview ? <ReviewStep composer={composer} /> : null}
    </PageSheet>
  );
}
