import { quickTextStep, readLastTextTemplate, resolveQuickTextTemplate } from '../notify/quickText';
import { bodyFor, standardBody, templatesFor } from './templates';
import {
  type ComposerAudience,
  type ComposerChannel,
  type ComposerStep,
  type ComposerStore,
  type ComposerTemplateId,
  STEP,
} from './types';

export function goToStep(store: ComposerStore, step: ComposerStep): void {
  const { furthestStep } = store.get();
  store.set({ step, furthestStep: step > furthestStep ? step : furthestStep });
}

export function chooseTemplate(store: ComposerStore, template: ComposerTemplateId): void {
  store.set({ template, body: bodyFor(store.get(), template), isTyped: false, templateError: null });
}

export function chooseAudience(store: ComposerStore, audience: ComposerAudience): void {
  store.set({ audience, position: 0 });
  const draft = store.get();
  const fits = draft.template === 'own' || templatesFor(audience, draft).includes(draft.template);
  if (!fits) chooseTemplate(store, 'own');
}

export function chooseChannel(store: ComposerStore, channel: ComposerChannel): void {
  // A tap on the channel that is already chosen must not clear the message.
  if (channel === store.get().channel) return;
  store.set({ channel });
  chooseTemplate(store, 'own');
}

/** Starts a text to one client with the quick text that was opened last. */
export async function openOnQuickText(store: ComposerStore): Promise<void> {
  const template = resolveQuickTextTemplate(await readLastTextTemplate(), true);
  const { options, channel, furthestStep } = store.get();
  const { clientId, initialChannel, onWayText } = options;
  if (!clientId || initialChannel !== 'text' || !onWayText) return;
  // `onWayText` can arrive seconds late, when the user has already gone on without it.
  if (channel !== 'text' || furthestStep > STEP.who) return;
  const step = quickTextStep(template);
  store.set({
    template,
    body: template === 'onWay' ? onWayText : standardBody(template),
    step,
    furthestStep: step,
  });
}
