/*
 * Builds the store behind one opening of the composer. Plain state starts from the options, and
 * each `set` lays a patch over it, derives the reach again and then tells the listeners. Callers
 * therefore patch only plain state and read the derived fields back through `get`.
 */
import { getBusinessToday } from '@/core/businessDay';
import { isOperator } from '@/core/identity';
import { createListeners } from '@/core/store';
import { canUseCachedSingle } from '../notify/emailRules';
import { reachOf } from './reach';
import { bodyFor, isJobText, templatesFor } from './templates';
import { type ComposerOptions, type ComposerState, type ComposerStore, type Draft, STEP } from './types';

function startingState(options: ComposerOptions): ComposerState {
  const { clientId, knownContact, defaultAudience = 'active' } = options;
  // Without an explicit channel, texting is the default only for a known contact who has a phone
  // but no e-mail. With both, with neither, or with no known contact, it is e-mail.
  const { initialChannel = knownContact?.phone && !knownContact.email ? 'text' : 'email' } = options;
  const isCrew = isOperator();
  const audience = clientId ? 'one' : defaultAudience;
  const channel = isCrew ? 'text' : initialChannel;
  // Booking is preselected only for a group other than 'active', and only if the templates for
  // that audience and channel include it. The lists for texts don't contain 'booking', so a text
  // starts on 'own'.
  const startsOnBooking =
    !clientId && audience !== 'active' && templatesFor(audience, { channel, options }).includes('booking');
  return {
    options,
    isCrew,
    load: 'loading',
    loadCount: 0,
    clients: knownContact && canUseCachedSingle(clientId, knownContact) ? [knownContact] : [],
    jobs: [],
    seasonalClientIds: new Set(),
    billing: null,
    runs: [],
    plannedTimes: {},
    etas: {},
    businessName: '',
    canAnswerMails: true,
    postalLine: null,
    savedTexts: {},

    step: STEP.who,
    furthestStep: STEP.who,

    audience,
    channel,
    search: '',
    pickedClientIds: new Set(),
    selectedJobIds: new Set(),
    includeNotified: false,
    editor: null,

    template: startsOnBooking ? 'booking' : 'own',
    body: '',
    isTyped: false,
    isSavingTemplate: false,
    templateError: null,

    route: 'server',
    sendLater: 'now',
    picked: { day: '', time: '' },
    position: 0,
    send: 'ready',
    error: null,
    result: null,
  };
}

function draftOf(state: ComposerState): Draft {
  // The state passed in may be an earlier draft that still carries its old derived fields.
  // Spreading the new reach last replaces them; in the other order, the old recipients would
  // survive a change of audience.
  const draft = { ...state, ...reachOf(state, getBusinessToday()) };
  // A text about a visit can be chosen before the visits have loaded. So it is rebuilt until the user types.
  return isJobText(state.template) && !state.isTyped
    ? { ...draft, body: bodyFor(draft, state.template) }
    : draft;
}

/** The composer gets a new store each time it opens, so that an earlier send or load can't change it. */
export function createComposerStore(options: ComposerOptions): ComposerStore {
  const { subscribe, notify } = createListeners();
  let draft = draftOf(startingState(options));
  return {
    get: () => draft,
    set(patch) {
      // The new draft is in place before the listeners run, so a listener that calls `get` sees
      // the change.
      draft = draftOf({ ...draft, ...patch });
      notify();
    },
    subscribe,
  };
}
