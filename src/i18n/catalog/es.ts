import { addressSearch } from './es/addressSearch';
import { alerts } from './es/alerts';
import { assignJobs } from './es/assignJobs';
import { auBankSample } from './es/auBankSample';
import { auth } from './es/auth';
import { autoTime } from './es/autoTime';
import { bankFeed } from './es/bankFeed';
import { bas } from './es/bas';
import { bell } from './es/bell';
import { books } from './es/books';
import { bulkEmail } from './es/bulkEmail';
import { calendar } from './es/calendar';
import { changeFrequency } from './es/changeFrequency';
import { client } from './es/client';
import { phase5 } from './es/clientFilters';
import { clientForm } from './es/clientForm';
import { clientPage } from './es/clientPage';
import { clientReplies } from './es/clientReplies';
import { clients } from './es/clients';
import { common } from './es/common';
import { contractPage } from './es/contractPage';
import { contracts } from './es/contracts';
import { crew } from './es/crew';
import { crewHours } from './es/crewHours';
import { phaseB3 } from './es/crewProgress';
import { dayClosure } from './es/dayClosure';
import { deleteReason } from './es/deleteReason';
import { deletionGuide } from './es/deletionGuide';
import { endOfDay } from './es/endOfDay';
import { expenseCategories } from './es/expenseCategories';
import { expenses } from './es/expenses';
import { firstRun } from './es/firstRun';
import { fiskilSandbox } from './es/fiskilSandbox';
import { frequency } from './es/frequency';
import { phase9 } from './es/gettingStarted';
import { phaseB2 } from './es/groupMessages';
import { gstCodes } from './es/gstCodes';
import { header } from './es/header';
import { home } from './es/home';
import { howToPay } from './es/howToPay';
import { instantPayout } from './es/instantPayout';
import { invoicePhotos } from './es/invoicePhotos';
import { invoiceWizard } from './es/invoiceWizard';
import { invoices } from './es/invoices';
import { jobCard } from './es/jobCard';
import { jobEnding } from './es/jobEnding';
import { lockJobs } from './es/lockJobs';
import { manualTime } from './es/manualTime';
import { menu } from './es/menu';
import { phase6 } from './es/messageComposer';
import { messageTemplates } from './es/messageTemplates';
import { mileage } from './es/mileage';
import { modelConsent } from './es/modelConsent';
import { phaseM1 } from './es/moveJobs';
import { phase3 } from './es/movingVisits';
import { phase10 } from './es/needsAttention';
import { notify } from './es/notify';
import { bush } from './es/offlineNotes';
import { onboarding } from './es/onboarding';
import { photosSheet } from './es/photosSheet';
import { pnl } from './es/pnl';
import { portal } from './es/portal';
import { phase5b } from './es/propertyBilling';
import { push } from './es/push';
import { quickAdd } from './es/quickAdd';
import { quoteExpiry } from './es/quoteExpiry';
import { phase4 } from './es/quoteTerms';
import { quotes } from './es/quotes';
import { rain } from './es/rain';
import { phaseB1 } from './es/receipts';
import { phase2 } from './es/runCards';
import { runHeader } from './es/runHeader';
import { runMap } from './es/runMap';
import { seasonals } from './es/seasonals';
import { setAside } from './es/setAside';
import { settings } from './es/settings';
import { siteSignIn } from './es/siteSignIn';
import { siteVisit } from './es/siteVisit';
import { sms } from './es/sms';
import { support } from './es/support';
import { tax } from './es/tax';
import { phase7 } from './es/taxReport';
import { team } from './es/team';
import { phase8 } from './es/teamDay';
import { admin } from './es/teamJobs';
import { term } from './es/term';
import { timesheets } from './es/timesheets';
import { unsubscribe } from './es/unsubscribe';
import { upNext } from './es/upNext';
import { weather } from './es/weather';
import { whatCan } from './es/whatCan';
import { yourPlan } from './es/yourPlan';
import type { en } from './en';
import type { Translation } from './translation';

export const es: Translation<typeof en> = {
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
