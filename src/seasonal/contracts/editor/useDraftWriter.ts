import { useState } from 'react';
import { getCachedBusinessId } from '@/core/identity';
import { randomUuid } from '@/platform/uuid';
import type { Contract } from '../contractRow';
import type { ContractResult } from '../result';
import {
  createTemplateDraft,
  createUploadDraft,
  type DraftChanges,
  type NewUploadDraft,
  updateDraft,
} from '../store';
import { bytesOfBase64 } from './pdf';

type Pdf = Pick<NewUploadDraft, 'base64Pdf' | 'fileName'>;

/** A new draft gets its id before it is saved. If an answer is lost, the next try finds the draft by that id. */
const nextDraft = () => ({ id: randomUuid(), tries: [] as DraftChanges[] });

/** Saves the open editor's draft: creates it first, then changes it. */
export function useDraftWriter(existing: Contract | null, clientId: string, originQuoteId: string | null) {
  const [saved, setSaved] = useState(existing?.status === 'draft' ? existing : null);
  const [next] = useState(() => ({ template: nextDraft(), upload: nextDraft() }));

  /** `pdf` is for a new draft with a document of the business's own. */
  async function save(
    content: DraftChanges & Pick<NewUploadDraft, 'terms'>,
    pdf: Pdf | null,
  ): Promise<ContractResult<Contract>> {
    const businessId = getCachedBusinessId();
    if (!businessId) return { ok: false, code: 'forbidden' };
    const changes = originQuoteId ? { ...content, originQuoteId } : content;
    const source = content.terms.template === 'upload' ? 'upload' : 'template';
    const { id, tries } = next[source];
    tries.push(changes);

    const draft = { id, businessId, clientId, seasonalPlanId: null, ...changes };
    const result = await (saved?.source === source
      ? updateDraft(businessId, saved, changes)
      : pdf
        ? createUploadDraft({ ...draft, ...pdf }, bytesOfBase64, tries)
        : createTemplateDraft(draft, tries));
    if (result.ok) {
      setSaved(result.value);
      next[source] = nextDraft();
    }
    return result;
  }

  return {
    saved,
    save,
    /** Another PDF needs a new draft. */
    forgetUpload: () => {
      next.upload = nextDraft();
      setSaved((before) => (before?.source === 'upload' ? null : before));
    },
  };
}
