import { addressSearch } from './en/addressSearch';
import { alerts } from './en/alerts';
import { assignJobs } from './en/assignJobs';
import { auBankSample } from './en/auBankSample';
import { auth } from './en/auth';
import { autoTime } from './en/autoTime';
import { bankFeed } from './en/bankFeed';
import { bas } from './en/bas';
import { bell } from './en/bell';
import { books } from './en/books';
import { bulkEmail } from './en/bulkEmail';
import { calendar } from './en/calendar';
import { changeFrequency } from './en/changeFrequency';
import { client } from './en/client';
import { phase5 } from './en/clientFilters';
import { clientForm } from './en/clientForm';
import { clientPage } from './en/clientPage';
import { clientReplies } from './en/clientReplies';
import { clients } from './en/clients';
import { common } from './en/common';
import { contractPage } from './en/contractPage';
import { contracts } from './en/contracts';
import { crew } from './en/crew';
import { crewHours } from './en/crewHours';
import { phaseB3 } from './en/crewProgress';
import { dayClosure } from './en/dayClosure';
import { deleteReason } from './en/deleteReason';
import { deletionGuide } from './en/deletionGuide';
import { endOfDay } from './en/endOfDay';
import { expenseCategories } from './en/expenseCategories';
import { expenses } from './en/expenses';
import { firstRun } from './en/firstRun';
import { fiskilSandbox } from './en/fiskilSandbox';
import { frequency } from './en/frequency';
import { phase9 } from './en/gettingStarted';
import { phaseB2 } from './en/groupMessages';
import { gstCodes } from './en/gstCodes';
import { header } from './en/header';
import { home } from './en/home';
import { howToPay } from './en/howToPay';
import { instantPayout } from './en/instantPayout';
import { invoicePhotos } from './en/invoicePhotos';
import { invoiceWizard } from './en/invoiceWizard';
import { invoices } from './en/invoices';
import { jobCard } from './en/jobCard';
import { jobEnding } from './en/jobEnding';
import { lockJobs } from './en/lockJobs';
import { manualTime } from './en/manualTime';
import { menu } from './en/menu';
import { phase6 } from './en/messageComposer';
import { messageTemplates } from './en/messageTemplates';
import { mileage } from './en/mileage';
import { modelConsent } from './en/modelConsent';
import { phaseM1 } from './en/moveJobs';
import { phase3 } from './en/movingVisits';
import { phase10 } from './en/needsAttention';
import { notify } from './en/notify';
import { bush } from './en/offlineNotes';
import { onboarding } from './en/onboarding';
import { photosSheet } from './en/photosSheet';
import { pnl } from './en/pnl';
import { portal } from './en/portal';
import { phase5b } from './en/propertyBilling';
import { push } from './en/push';
import { quickAdd } from './en/quickAdd';
import { quoteExpiry } from './en/quoteExpiry';
import { phase4 } from './en/quoteTerms';
import { quotes } from './en/quotes';
import { rain } from './en/rain';
import { phaseB1 } from './en/receipts';
import { phase2 } from './en/runCards';
import { runHeader } from './en/runHeader';
import { runMap } from './en/runMap';
import { seasonals } from './en/seasonals';
import { setAside } from './en/setAside';
import { settings } from './en/settings';
import { siteSignIn } from './en/siteSignIn';
import { siteVisit } from './en/siteVisit';
import { sms } from './en/sms';
import { support } from './en/support';
import { tax } from './en/tax';
import { phase7 } from './en/taxReport';
import { team } from './en/team';
import { phase8 } from './en/teamDay';
import { admin } from './en/teamJobs';
import { term } from './en/term';
import { timesheets } from './en/timesheets';
import { unsubscribe } from './en/unsubscribe';
import { upNext } from './en/upNext';
import { weather } from './en/weather';
import { whatCan } from './en/whatCan';
import { yourPlan } from './en/yourPlan';

export const en = {
  auBankSample,
  fiskilSandbox,
  manualTime,
  lockJobs,
  autoTime,
  firstRun,
  term,
  common,
  menu,
  header,
  home,
  runMap,
  weather,
  runHeader,
  bell,
  jobCard,
  crew,
  admin,
  calendar,
  endOfDay,
  dayClosure,
  clients,
  client,
  clientForm,
  addressSearch,
  invoices,
  quotes,
  expenses,
  gstCodes,
  bas,
  expenseCategories,
  timesheets,
  books,
  bulkEmail,
  team,
  bush,
  settings,
  auth,
  onboarding,
  quickAdd,
  invoiceWizard,
  invoicePhotos,
  photosSheet,
  rain,
  tax,
  pnl,
  setAside,
  frequency,
  changeFrequency,
  whatCan,
  portal,
  push,
  jobEnding,
  unsubscribe,
  upNext,
  alerts,
  bankFeed,
  messageTemplates,
  contractPage,
  contracts,
  seasonals,
  phase2,
  phase3,
  phase4,
  mileage,
  instantPayout,
  phase7,
  phase8,
  phase9,
  phase5b,
  phase5,
  sms,
  clientPage,
  clientReplies,
  modelConsent,
  notify,
  phase6,
  phase10,
  phaseB1,
  phaseB2,
  phaseB3,
  phaseM1,
  assignJobs,
  crewHours,
  support,
  quoteExpiry,
  siteSignIn,
  siteVisit,
  howToPay,
  deleteReason,
  deletionGuide,
  yourPlan,
};
