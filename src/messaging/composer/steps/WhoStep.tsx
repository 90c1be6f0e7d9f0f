/*
 * Draws the composer's first step, where the user chooses who gets the message, by which channel
 * and, for the booking template, about which visits. The components keep no state of their own:
 * they read the draft passed in and hand each press or keystroke to the store, directly or through
 * the functions of `moves` and `contact`. The store then derives a new draft, from which the
 * chips, warnings and lists follow. The client picker, the missing contacts and the booking picker
 * appear only when the draft calls for them, and the first and last share `TickList`.
 */
import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { filterClientsByQuery } from '@/clients/clientSearch';
import { t, tPlural } from '@/i18n/messages';
import { TonedLine } from '../../ui/TonedLine';
import { openEditor } from '../contact';
import { chooseAudience, chooseChannel, goToStep } from '../moves';
import { type ComposerAudience, type ComposerChannel, type Draft, STEP, type StepProps } from '../types';
import { Unsubscribed } from '../ui/Recipients';
import { TickList } from '../ui/TickList';
import { contactKind, MOST_LISTED, nameOf, runDateLabel, visitWords } from '../words';

/**
 * Limits the rows that `ClientPicker` draws, not the search itself. With 250 matches, 100 rows are
 * drawn and the hint above them says 250.
 */
const MOST_TO_PICK_FROM = 100;

export function WhoStep(props: StepProps) {
  const { store, draft } = props;
  const { options, audience, channel, missing } = draft;
  const texts = useTextStyles();
  // Crew can only text. `startingState` in the store sets their channel to 'text' as well, so the
  // one chip offered is also the selected one.
  const channels: ComposerChannel[] = draft.isCrew ? ['text'] : ['email', 'text'];

  // A reschedule without job ids gets an error at the top, and an empty list counts as none. The
  // links for missing contacts are left out while the property is unverified, although the count
  // of missing clients above still shows.
  return (
    <>
      <Section title={t('phase6.who')}>
        {options.isReschedule && !options.jobIds?.length ? (
          <InlineError message={t('phase6.noMovedJobs')} />
        ) : null}
        <ChipRow label={t('phase6.who')}>
          {audiencesOf(draft).map((each) => (
            <Chip
              key={each}
              label={audienceLabel(draft, each)}
              selected={each === audience}
              onPress={() => chooseAudience(store, each)}
            />
          ))}
        </ChipRow>
        {audience === 'picked' ? <ClientPicker {...props} /> : null}
        <Text style={texts.quiet}>{t('phaseB2.reachableCount', { count: draft.reachable.length })}</Text>
        {missing.length ? (
          <TonedLine
            tone="warning"
            text={tPlural('phaseB2.missingCount', missing.length, { kind: contactKind(draft) })}
          />
        ) : null}
        <Unsubscribed draft={draft} />
        {draft.needsMailApp ? <TonedLine tone="warning" text={t('phase6.propertyEmailUnavailable')} /> : null}
        {channel === 'text' && draft.isPropertyUnverified ? (
          <InlineError message={t('phase6.propertyPhoneUnverified')} />
        ) : null}
      </Section>
      <Section title={t('phase6.channel')}>
        <ChipRow label={t('phase6.channel')}>
          {channels.map((each) => (
            <Chip
              key={each}
              label={t(`phase6.${each}`)}
              selected={each === channel}
              onPress={() => chooseChannel(store, each)}
            />
          ))}
        </ChipRow>
        {missing.length && !draft.isPropertyUnverified ? <MissingContacts {...props} /> : null}
      </Section>
      {draft.isBookingTemplate ? <BookingPicker {...props} /> : null}
      <Button label={t('common.next')} onPress={() => goToStep(store, STEP.what)} />
    </>
  );
}

/**
 * The client id is checked first, so a composer opened for one client offers just 'one', even for
 * a reschedule. A reschedule without a client leaves only 'picked', because its clients must come
 * from the moved visits and not from a general group.
 */
function audiencesOf({ options }: Draft): ComposerAudience[] {
  if (options.clientId) return ['one'];
  return options.isReschedule ? ['picked'] : ['today', 'week', 'active', 'seasonal', 'all', 'picked'];
}

/**
 * The 'today' audience is named after the day of the run, which `targetDate` can set to another
 * day. The chip then shows that day's short date in place of the word for today.
 */
function audienceLabel(draft: Draft, audience: ComposerAudience): string {
  const label =
    audience === 'today'
      ? runDateLabel(draft)
      : t(audience === 'one' ? 'phase6.singleClient' : `phase6.${audience}`);
  // The draft holds the clients of one audience, the chosen one, so the other chips carry no
  // number. With 12 clients in it, the selected chip ends in "(12)".
  return audience === draft.audience ? `${label} (${draft.audienceClients.length})` : label;
}

function ClientPicker({ store, draft }: StepProps) {
  const texts = useTextStyles();
  // For a reschedule, only clients who have visits in `jobsByClient` can be chosen. Otherwise the
  // whole client list is open to the search.
  const choosable = draft.clients.filter(
    ({ id }) => !draft.options.isReschedule || draft.jobsByClient.has(id),
  );
  // The search narrows what is listed, not what is picked. `TickList` keeps ids that aren't among
  // its rows, so a user can tick one client, search for another and tick that one too. As the list
  // gets the shortened rows, its link for all ticks at most 100 clients at a time.
  const found = filterClientsByQuery(choosable, draft.search);
  return (
    <>
      <Field
        label={t('phase6.search')}
        value={draft.search}
        onChangeText={(search) => store.set({ search })}
      />
      {found.length > MOST_TO_PICK_FROM ? (
        <Text style={texts.hint}>{t('phaseB2.showingFirst', { count: found.length })}</Text>
      ) : null}
      <TickList
        rows={found.slice(0, MOST_TO_PICK_FROM).map((client) => ({ id: client.id, title: nameOf(client) }))}
        ticked={draft.pickedClientIds}
        onChange={(pickedClientIds) => store.set({ pickedClientIds })}
      />
    </>
  );
}

function MissingContacts({ store, draft }: StepProps) {
  const texts = useTextStyles();
  // Negative when fewer clients are missing than can be listed, which is why the last line tests
  // for more than 0. With 5 missing, 3 are listed and 2 are counted; with 2 missing, the result is
  // -1 and no count appears.
  const count = draft.missing.length - MOST_LISTED;
  // Crew see plain lines, as they get no way to edit a client here. Other users get a link for
  // each client that opens the contact editor.
  return (
    <View>
      {draft.missing.slice(0, MOST_LISTED).map((client) =>
        draft.isCrew ? (
          <Text key={client.id} style={texts.hint}>
            {t('phase6.contactUnavailable', { name: nameOf(client) })}
          </Text>
        ) : (
          <LinkButton
            key={client.id}
            label={t('phase6.addContact', { kind: contactKind(draft), name: nameOf(client) })}
            onPress={() => openEditor(store, client)}
          />
        ),
      )}
      {count > 0 ? <Text style={texts.hint}>{t('phaseB2.andMore', { count })}</Text> : null}
    </View>
  );
}

function BookingPicker({ store, draft }: StepProps) {
  const { includeNotified } = draft;
  const rows = draft.candidates.map((job) => {
    // Serves twice: the name becomes the row's title, and the whole object fills in the detail
    // text.
    const words = visitWords(draft, job);
    // A visit whose client was already told of the day gets a pill, which greys the row. It can
    // still be ticked.
    const pill = job.day_told_at ? t('phase6.previouslySent') : undefined;
    return { id: job.id, title: words.name, detail: t('phaseB2.bookingDetail', words), pill };
  });
  // A reschedule has no chip for including visits already announced, so `includeNotified` can't be
  // changed from here in that case.
  return (
    <>
      {draft.options.isReschedule ? null : (
        <ChipRow>
          <Chip
            label={t('phase6.includeSentBookings')}
            selected={includeNotified}
            onPress={() => store.set({ includeNotified: !includeNotified })}
          />
        </ChipRow>
      )}
      <TickList
        rows={rows}
        ticked={draft.selectedJobIds}
        onChange={(selectedJobIds) => store.set({ selectedJobIds })}
      />
    </>
  );
}
