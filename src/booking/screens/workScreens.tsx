import { buildLocationOptions } from '@/clients/properties/properties';
import { isOwnerOrOffice } from '@/core/identity';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { showsNotesFields, usualFrequency } from '../derived';
import { chooseClient, chooseQuote, goBack, leaveFrequency, leaveService } from '../moves';
import { onServiceSelected } from '../rules/savedService';
import { StepClient } from '../steps/client/StepClient';
import { StepFrequency } from '../steps/frequency/StepFrequency';
import { JobNotesFields } from '@/jobs/fields/JobNotesFields';
import { StepServiceDetails } from '@/jobs/fields/StepServiceDetails';
import { isGuideMode, useWizardState } from '../store';
import type { Wizard } from '../types';

export function ClientScreen({ w }: { w: Wizard }) {
  const { client } = useWizardState(w);
  const { bushData, jobToReschedule, extraForInvoice, startAsQuote, onBulkImport } = w.props;
  const offersImport = onBulkImport && !jobToReschedule && !bushData && !extraForInvoice && !startAsQuote;

  function importClients(): void {
    w.props.onBulkImport?.();
    w.props.onClose();
  }

  return (
    <StepClient
      client={client}
      initialNote={bushData && { name: bushData.name, address: bushData.address }}
      isReschedule={!!jobToReschedule}
      isGuided={isGuideMode(w.props)}
      onSelect={(chosen) => chooseClient(w, chosen)}
      onBulkImport={offersImport ? importClients : undefined}
    />
  );
}

export function ServiceScreen({ w }: { w: Wizard }) {
  const state = useWizardState(w);
  const { client, properties, isQuote, isSeasonalQuote } = state;
  const { set } = w.store;
  const { jobToReschedule, extraForInvoice, seasonalMode, startAsQuote } = w.props;
  const isGuided = isGuideMode(w.props);
  const isOneOff = state.isOneOff || !!extraForInvoice;
  const canBecomeQuote = !jobToReschedule && !extraForInvoice && !isGuided && !seasonalMode && !startAsQuote;
  const mayRepeat = !jobToReschedule && !isQuote && !isSeasonalQuote && !isOneOff;

  return (
    <StepServiceDetails
      serviceName={state.serviceName}
      setService={(serviceName) => set({ serviceName })}
      duration={state.duration}
      setDuration={(duration) => set({ duration })}
      lines={state.lines}
      setLines={(lines) => set({ lines, serviceName: lines[0]?.description.trim() ?? '' })}
      presets={state.presets}
      cadenceFrequency={mayRepeat ? (state.frequency ?? usualFrequency(state) ?? 'unknown') : undefined}
      onServiceSelected={(service) => onServiceSelected(w, service)}
      onPrimaryServicePicked={(minutes = 0) => minutes > 0 && set({ duration: String(minutes) })}
      byQuantity={client?.unit_billing}
      clientId={isGuided ? undefined : client?.id}
      onQuoteSelected={(quoteId, description) => chooseQuote(w, quoteId, description)}
      initialQuoteId={state.selectedQuoteId}
      locations={properties.length ? buildLocationOptions(client, properties) : undefined}
      selectedLocationId={state.selectedLocationId}
      onSelectLocation={(selectedLocationId) => set({ selectedLocationId })}
      notes={state.notes}
      setNotes={(notes) => set({ notes })}
      notesSlot={showsNotesFields(w) ? <NotesFields w={w} /> : undefined}
      isQuote={isQuote}
      setIsQuote={canBecomeQuote ? (isOn) => set({ isQuote: isOn }) : undefined}
      isSeasonalQuote={isSeasonalQuote}
      isReschedule={!!jobToReschedule}
      isOneOff={isOneOff}
      confirmZeroPrice={!isQuote || isSeasonalQuote}
      onNext={() => leaveService(w)}
      onBack={() => goBack(w)}
    />
  );
}

function NotesFields({ w }: { w: Wizard }) {
  const { notes, clientNote, loadedClientNote, client } = useWizardState(w);
  // Before the note is loaded, an edit would be lost.
  const canEditClientNote = isOwnerOrOffice() && loadedClientNote !== null;
  return (
    <JobNotesFields
      visitNote={notes}
      onVisitNoteChange={(note) => w.store.set({ notes: note })}
      clientNote={clientNote}
      onClientNoteChange={canEditClientNote ? (note) => w.store.set({ clientNote: note }) : undefined}
      clientFirstName={firstNameOf(client?.name) || client?.name}
    />
  );
}

export function FrequencyScreen({ w }: { w: Wizard }) {
  const state = useWizardState(w);
  return (
    <StepFrequency
      initialFrequency={state.frequency ?? usualFrequency(state) ?? (w.props.seasonalMode ? 'Weekly' : null)}
      initialEndCondition={state.endCondition}
      forceSeasonal={state.seasonal}
      nextLabel={t('quickAdd.findSlot')}
      backLabel={state.selectedQuoteId ? t('quickAdd.details') : undefined}
      onNext={(frequency, endCondition, seasonal) => leaveFrequency(w, { frequency, endCondition, seasonal })}
      onBack={() => goBack(w)}
    />
  );
}
