/*
 * Holds the contract editor's state from opening to closing and decides which step it shows. On
 * each render the form, client, plan and business details become terms, and the terms become the
 * rendered contract, so the preview and a save use the same values. A review is only asked for at
 * first, and is decided during a render once the business's details have arrived or failed.
 * Sending saves through the draft writer first and goes on only with the row that came back. After
 * a send whose outcome is unknown, saving and sending stay blocked for as long as this state
 * lives.
 */
import { useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { files } from '@/platform/files';
import {
  renderContract,
  renderUploadedContract,
} from '../../../../supabase/functions/_shared/contracts/render';
import type { ContractChannel } from '../../../../supabase/functions/_shared/contracts/wire';
import { mayHaveBeenSent, sendContract } from '../contractActions';
import type { Contract } from '../contractRow';
import { contractFailureText } from '../labels';
import type { ComposerProps } from './ContractComposerModal';
import type { BusinessDetails } from './businessDetails';
import {
  changeForm,
  type ContractForm,
  formOfDraft,
  linkedPlan,
  newForm,
  templateTerms,
  uploadTerms,
} from './form';
import { type PickedPdf, pickPdf, titleOfPdf } from './pdf';
import { businessProblem, templateProblem, uploadProblem } from './problems';
import { useDraftWriter } from './useDraftWriter';

export type Composer = ReturnType<typeof useComposer>;

/**
 * Blank details let the terms be built on each render while the real ones load. The review waits,
 * so a contract isn't judged by these.
 */
const UNKNOWN: BusinessDetails = {
  party: { name: '', address: null, email: null, phone: null },
  taxes: {},
};

interface Options extends ComposerProps {
  /** The business's details, which may arrive after the form is filled in. */
  business: { data?: BusinessDetails | null; failure: string; reload: () => Promise<void> };
}

/** The editor's state, until it closes. */
export function useComposer(props: Options) {
  const { client, plan, seasonId, originQuoteId, seedIsQuote, business } = props;
  // When the editor closes, the caller drops the draft at once. This copy still shows while the editor slides away.
  const [existing] = useState(props.existing);
  const [drafted] = useState(() => existing && formOfDraft(existing, { client, plan }));
  const [form, setForm] = useState(() => drafted ?? newForm({ client, plan }));
  const [step, setStep] = useState<'choose' | 'write' | 'review'>(drafted ? 'write' : 'choose');
  const [source, setSource] = useState<Contract['source']>('template');
  const [pdf, setPdf] = useState<PickedPdf | null>(null);
  const [message, setMessage] = useState('');
  const [running, setRunning] = useState<ContractChannel | 'save' | null>(null);
  const [isUnconfirmed, setUnconfirmed] = useState(false);
  const writer = useDraftWriter(existing, client.id, originQuoteId);
  const savedUpload = writer.saved?.source === 'upload' ? writer.saved : null;

  const subject = { business: business.data ?? UNKNOWN, client, plan };
  const linked = linkedPlan(form, plan);
  const terms = templateTerms(form, subject);
  const cover = uploadTerms(form, subject);
  // A typed title wins, then the name of the PDF just picked, then the saved title. A title of
  // nothing but spaces counts as none.
  const title = form.title.trim() || (pdf ? titleOfPdf(pdf) : (savedUpload?.title ?? ''));
  const isUpload = source === 'upload';
  const rendered = isUpload ? renderUploadedContract(title, cover) : renderContract(terms);

  const [isReviewing, setReviewing] = useState(false);

  function goTo(next: typeof step): void {
    setReviewing(false);
    setMessage('');
    setStep(next);
  }

  // Setting state while rendering makes React render again at once, so `isReviewing` must be
  // cleared here or this would repeat without end. The terms judged are those of this very render,
  // built with the details that just arrived.
  if (isReviewing && (business.data || business.failure)) {
    setReviewing(false);
    const problem = isUpload
      ? uploadProblem(cover, !!(pdf ?? savedUpload), !!title)
      : templateProblem(terms, linked);
    if (business.failure || problem) setMessage(business.failure || problem);
    else goTo('review');
  }

  function review(): void {
    setReviewing(true);
    if (business.failure) void business.reload();
  }

  const isFirstStep = step === 'choose' || (step === 'write' && existing !== null);

  // Goes back one step at a time: review, write, choose, then out. A reopened draft has no
  // choosing step, so it closes from writing.
  function leave(): void {
    if (running) return;
    if (isFirstStep) props.onClose();
    else goTo(step === 'review' ? 'write' : 'choose');
  }

  const choosePdf = useOneAtATime(async () => {
    setMessage('');
    const picked = await pickPdf();
    if (typeof picked === 'string') setMessage(t(picked));
    else if (picked) {
      setPdf(picked);
      // Without this, `savedUpload` would still be set, and `save` would update the old draft and
      // leave the new PDF unread.
      writer.forgetUpload();
      setForm((before) => (before.title.trim() ? before : { ...before, title: titleOfPdf(picked) }));
    }
  });

  /** Null if it failed; `message` says why. */
  async function save(): Promise<Contract | null> {
    const fail = (text: string): null => {
      setMessage(text);
      return null;
    };
    let ownPdf = null;
    // The PDF is read only for an upload that isn't stored yet. Later saves change the title and
    // terms and leave `ownPdf` null.
    if (isUpload && !savedUpload) {
      if (!pdf) return fail(t('contracts.errNoPdf'));
      const base64Pdf = await files.base64At(pdf.uri).catch(() => null);
      if (base64Pdf === null) return fail(t('contracts.errPickFailed'));
      ownPdf = { base64Pdf, fileName: pdf.name };
    }
    // Leaving `seasonalPlanId` out differs from sending null: without the field an update says
    // nothing about the link, while null names no plan.
    const result = await writer.save(
      isUpload
        ? { title, terms: cover, ...(seasonId && { seasonalPlanId: seasonId }) }
        : {
            title: rendered.title,
            terms,
            // If schedule and price are unchanged, the linked plan stays.
            ...(!form.drafted && { seasonalPlanId: (!seedIsQuote && linked?.id) || null }),
          },
      ownPdf,
    );
    return result.ok ? result.value : fail(contractFailureText(result));
  }

  const run = useOneAtATime(async (action: ContractChannel | 'save', task: () => Promise<void>) => {
    if (isUnconfirmed) return;
    setMessage('');
    setRunning(action);
    // Cleared even when the task throws, as `leave` refuses to close while `running` is set.
    await task().finally(() => setRunning(null));
  });

  const saveDraft = () =>
    run('save', async () => {
      const saved = await save();
      if (saved) props.onSaved(saved);
    });

  const send = (channel: ContractChannel) =>
    run(channel, async () => {
      const saved = await save();
      if (!saved) return;
      // `updated_at` names the version just saved, so the send is tied to it and not to a
      // colleague's later change.
      const sent = await sendContract(saved.id, channel, saved.updated_at);
      if (sent.ok) return props.onSent({ ...saved, status: 'sent' }, channel, sent.value);
      if (!mayHaveBeenSent(sent.code)) return setMessage(contractFailureText(sent));
      // Another try could send the contract twice, so nothing sets this back.
      setUnconfirmed(true);
      setMessage(t('contracts.errSendOutcomeUnknown'));
    });

  return {
    client,
    plan,
    form,
    change: (changes: Partial<ContractForm>) => setForm((before) => changeForm(before, changes)),
    linked,
    terms,
    state: cover.client.state,
    isUpload,
    isEditing: existing !== null,
    step,
    choose: (next: Contract['source']) => {
      setSource(next);
      goTo('write');
    },
    review,
    isReviewing,
    isFirstStep,
    leave,
    // Missing business details show before the review.
    message: message || (business.data ? businessProblem(cover) : ''),
    rendered,
    documentName: isUpload ? (pdf?.name ?? savedUpload?.document_name ?? null) : null,
    savedUpload,
    hasPdf: !!(pdf ?? savedUpload),
    isForSeason: !!(seasonId ?? originQuoteId),
    choosePdf,
    running,
    isUnconfirmed,
    saveDraft,
    send,
  };
}
