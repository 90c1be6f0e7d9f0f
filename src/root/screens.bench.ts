import 'fake-indexeddb/auto';
import { afterAll, beforeAll, test } from 'vitest';
import { startSession } from '../../local/auth/sessions.ts';
import { findUser } from '../../local/auth/users.ts';
import type { Backend } from '../../local/backend.ts';
import { businesses } from '../../local/demo/businesses.ts';
import { loadDemo } from '../../local/demo/loadDemo.ts';
import { routeOwnHosts } from '../../local/http.ts';
import { growBusiness } from '../../tests/support/bigBusiness.ts';
import { openCopy } from '../../tests/support/copies.ts';
import { currentRights } from './attention/counting';
import { countAttention } from './attention/needsYouData';
import {
  fetchActiveClients,
  fetchAddressCounts,
  fetchArchivedClients,
  fetchOwed,
} from '@/clients/clientListData';
import { loadBankFeedAttention } from '@/bankfeed/paymentAttention';
import { listBankConnections } from '@/bankfeed/connections/connectionsData';
import { loadLiveFeed } from '@/bankfeed/connections/liveFeedData';
import { invoke } from '@/bankfeed/reconcile/reconcileCall';
import {
  fetchClientInvoices,
  fetchClientJobs,
  fetchClientQuotes,
  fetchServiceAddresses,
} from '@/clients/details/data/pageData';
import { fetchContractPlan } from '@/clients/details/data/plansData';
import { fetchDayToClose } from '@/closure/day/useDayClosureData';
import { initRegionalClient } from '@/core/backend/client';
import { getClient } from '@/core/backend/state';
import { getBusinessDateOffset, getBusinessDayRange, getBusinessToday } from '@/core/businessDay';
import {
  setCachedBusinessId,
  setCachedCountry,
  setCachedRole,
  setCachedTzid,
  setCachedUserId,
} from '@/core/identity';
import { fetchMemberDay } from '@/crew/run/crewRunData';
import { countUnassigned, fetchMembers } from '@/crew/team/teamData';
import { fetchForwarding } from '@/expenses/forwarding/forwardingData';
import { fetchExpenses } from '@/expenses/list/listData';
import { fetchVendorRules } from '@/expenses/rules/ruleData';
import { fetchFeatureStatuses } from '@/help/capabilities/featureStatusData';
import { fetchSupportThread } from '@/help/support/supportData';
import { loadTimesheetReport } from '@/hours/reportData';
import { listHoursHistoryPage, listHoursRequests } from '@/hours/requests/decisions';
import { refreshHoursWeek } from '@/hours/requests/weeks';
import { getJobPhotoCounts } from '@/jobs/photos/service';
import { fetchMessageSources } from '@/messaging/history/historyData';
import { loadNotify } from '@/messaging/notify/loadNotify';
import { fetchUnreadSmsReplies } from '@/messaging/smsInboxData';
import { loadYearReport } from '@/mileage/report/yearReport';
import { fetchAutopayClientIds } from '@/invoicing/charging/authorities';
import { fetchQuoteList } from '@/payments/quotes/list/quoteListData';
import { fetchHistoryPage, fetchHistoryTotals } from '@/payments/workspace/history/historyData';
import { loadPaymentReceiptPage } from '@/payments/workspace/received/receiptPages';
import { fetchCalendarDays } from '@/run/calendar/weekReads';
import { windowAround } from '@/run/calendar/weekSchedule';
import { countArchivedDeclined, fetchDay } from '@/run/home/day/dayReads';
import { fetchQuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { loadSeasonals } from '@/seasonal/seasonalsData';
import { fetchClientsToExport } from '@/tax/exports/exportData';
import { fetchWithoutAutopay } from '@/settings/payments/invitesData';
import { fetchSettings } from '@/settings/screen/load';
import { fetchIssuedInvoices } from '@/tax/accountant/booksData';
import { loadBasReport } from '@/tax/bas/basData';
import { fetchReportProfile, loadTaxReport } from '@/tax/loader';
import { loadMileageContext } from '@/utils/mileage/context';
import { weekRange } from '@/utils/mileage/dates';
import { currentMileageTaxYear } from '@/utils/mileage/rates';
import { businessToday } from '@/utils/mileage/totals';
import { loadNeedsYou, loadTripMarks, loadTrips, loadYearTrips, searchTrips } from '@/utils/mileage/tripData';

// Each screen's reads for the demo business, and for the same business with 2,000 clients and 50,000 jobs. The big
// one should take at most twice as long.

const REQUEST_MS = 300;
const { business, people } = businesses.AU;

const daysAgo = (days: number) => getBusinessDateOffset(getBusinessToday(), -days);
const fullTaxYear = () => currentMileageTaxYear('AU', daysAgo(365));

/** The client with the most completed jobs, and one of these jobs. */
interface Usual {
  clientId: string;
  jobId: string;
}

/** What each screen reads in parallel when it opens. Add an entry for each new screen. */
const SCREENS: Record<string, (businessId: string, usual: Usual) => Promise<unknown>[]> = {
  home: (id) => [
    fetchDay(id, getBusinessToday(), getBusinessDayRange(business.tzid)),
    countArchivedDeclined(id),
  ],
  'the crew’s run': (id) => [fetchMemberDay({ businessId: id, memberId: id, day: getBusinessToday() })],
  'the bell': (id) => [countAttention({ userId: id, businessId: id, ...currentRights() })],
  'the calendar': (id) => [
    fetchCalendarDays({ businessId: id, member: null, ...windowAround(getBusinessToday(), 84) }, () => true),
  ],
  'the client list': (id) =>
    [fetchActiveClients, fetchArchivedClients, fetchAutopayClientIds, fetchOwed, fetchAddressCounts].map(
      (read) => read(id),
    ),
  'a client': (id, { clientId }) =>
    [fetchClientJobs, fetchClientInvoices, fetchClientQuotes, fetchServiceAddresses, fetchContractPlan].map(
      (read) => read(id, clientId),
    ),
  'a client’s messages': (_id, { clientId }) => [fetchMessageSources(clientId)],
  'the clients’ replies': (id) => [fetchUnreadSmsReplies(id)],
  'the seasons': (id) => [loadSeasonals(id)],
  'the end of the day': () => [fetchDayToClose(getBusinessToday(), 30)],
  'the bulk review': () => [fetchDayToClose(getBusinessToday(), 365)],
  'the invoices': () => [fetchHistoryPage({ p_search: '', p_status: 'all', p_from: null, p_to: null }, null)],
  'the year’s income': () => [
    fetchHistoryTotals({ p_search: '', p_status: 'paid', p_from: daysAgo(365), p_to: getBusinessToday() }),
  ],
  'the received payments': (id) => [loadPaymentReceiptPage(id)],
  'the bank feed': () => [loadLiveFeed(), listBankConnections(), loadBankFeedAttention()],
  'a bank statement': () => [invoke('reconcile-statement', { csvText: aStatement() })],
  'the quotes': (id) => [fetchQuoteList(id)],
  'the notices to clients': (id) => [
    loadNotify({ businessId: id, clientsMode: false, today: getBusinessToday() }),
  ],
  'the time sheets': (id) => {
    const today = getBusinessToday();
    return [loadTimesheetReport(id, getBusinessDateOffset(today, -6), today, true, today)];
  },
  'the requests to correct hours': () => [listHoursRequests(), listHoursHistoryPage()],
  'a member’s own hours': () => [refreshHoursWeek(daysAgo(6))],
  'the team': (id) => [fetchMembers(id), countUnassigned(id, getBusinessToday())],
  'the expenses': (id) => [fetchExpenses(id), fetchForwarding(id), fetchVendorRules(id)],
  'a job’s photos': (_id, { jobId }) => [getJobPhotoCounts(jobId)],
  'the wizard’s days': (id) => [
    fetchQuickAddWorkload(id, getBusinessToday(), getBusinessDateOffset(getBusinessToday(), 35)),
  ],
  'the settings': (id) => [fetchSettings(id)],
  'what the app can do': () => [fetchFeatureStatuses()],
  'the clients without AutoPay': (id) => [fetchWithoutAutopay(id)],
  'the file of all clients': (id) => [fetchClientsToExport(id)],
  'the talk with our support': () => [fetchSupportThread(false)],
  'a year’s tax report': (id) => [readYear(id)],
  'a year’s invoices for the accountant': (id) => [
    fetchIssuedInvoices(id, { startKey: daysAgo(365), endKey: getBusinessToday() }),
  ],
  'a quarter’s activity statement': (id) => [loadBasReport(id, daysAgo(91), getBusinessToday())],
  'the mileage log': () => [readMileageLog()],
  'the mileage calendar': () => [withMileage((ctx) => loadTripMarks(ctx, daysAgo(42), getBusinessToday()))],
  'a search in the mileage log': () => [withMileage((ctx) => searchTrips(ctx, 'Client 19'))],
  'a year’s mileage report': () => [withMileage((ctx) => loadYearReport(ctx, fullTaxYear()))],
  'the file of a year’s drives': () => [withMileage((ctx) => loadYearTrips(ctx, fullTaxYear()))],
};

const withMileage = async <Answer>(
  read: (ctx: Awaited<ReturnType<typeof loadMileageContext>>) => Promise<Answer>,
) => read(await loadMileageContext());

/** A fortnight of deposits */
const aStatement = () =>
  [
    'Date,Details,Credit',
    ...Array.from({ length: 40 }, (_, n) => `${daysAgo(n % 14)},CLIENT ${n * 7},60`),
  ].join('\n');

async function readMileageLog() {
  const ctx = await loadMileageContext();
  const today = businessToday(ctx.tz);
  const week = weekRange(today);
  return Promise.all([loadTrips(ctx, week.start, week.end), loadNeedsYou(ctx, today)]);
}

const readYear = async (businessId: string) =>
  loadTaxReport({
    businessId,
    profile: await fetchReportProfile(businessId),
    startKey: getBusinessDateOffset(getBusinessToday(), -365),
    endKey: getBusinessToday(),
    includeCrew: true,
  });

type Business = Awaited<ReturnType<typeof openDemo>>;
let demo: Business;
let big: Business;
let stopRouting = () => {};

async function openDemo(): Promise<{ backend: Backend; id: string }> {
  const backend = await openCopy('empty');
  await loadDemo(backend.regions.AU);
  const { id } = (await findUser(backend.regions.AU.db, 'email', people[0]!.email))!;
  backend.faults.next({ path: /^\/(rest|functions)\// }, 'stall', { ms: REQUEST_MS, times: Infinity });
  return { backend, id };
}

async function usualOf({ backend, id }: Business): Promise<Usual> {
  const { rows } = await backend.regions.AU.db.query<Usual>(
    `select client_id as "clientId", id as "jobId" from jobs where user_id = $1 and status = 'completed'
    order by count(*) over (partition by client_id) desc limit 1`,
    [id],
  );
  return rows[0]!;
}

/** Both backends have the same address: the app's requests go to this one from now on. */
async function signInTo({ backend, id }: Business): Promise<void> {
  stopRouting();
  stopRouting = routeOwnHosts(backend.hosts);
  await initRegionalClient();
  const { error } = await getClient().auth.setSession(await startSession(backend.regions.AU, id));
  if (error) throw error;
  setCachedUserId(id);
  setCachedBusinessId(id);
  setCachedRole('admin');
  setCachedTzid(business.tzid);
  setCachedCountry('AU');
}

beforeAll(async () => {
  [demo, big] = await Promise.all([openDemo(), openDemo()]);
  await growBusiness(big.backend.regions.AU.db, big.id);
}, 600_000);
afterAll(async () => {
  stopRouting();
  await Promise.all([demo.backend.close(), big.backend.close()]);
});

test.for(Object.entries(SCREENS))('%s', { timeout: 600_000 }, async ([, reads], { bench }) => {
  const timed = (name: string, of: Business) => {
    let usual: Usual;
    async function prepare() {
      await signInTo(of);
      usual = await usualOf(of);
    }
    return bench(name, { beforeAll: prepare }, async () => Promise.all(reads(of.id, usual)));
  };
  await bench.compare(timed('the demo', demo), timed('the big business', big), {
    iterations: 5,
    time: 0,
    warmupIterations: 1,
    warmupTime: 0,
  });
});
