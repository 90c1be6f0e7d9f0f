import type { Region } from '../region.ts';
import type { NewRow } from '../rows.ts';
import type { Person } from './createBusiness.ts';

/** Opens every demo account. These accounts exist on this machine alone. */
export const DEMO_PASSWORD = 'freshly-mown';

/** The domain of all demo accounts' e-mail addresses. No other account uses it. */
export const DEMO_DOMAIN = 'demo.tavrel.example';

interface DemoBusiness {
  business: Omit<NewRow<'profiles'>, 'id'> & { tzid: string };
  /** The owner comes first. */
  people: Person[];
  /** Only in countries where businesses keep a mileage log */
  vehicle?: Pick<NewRow<'vehicles'>, 'name' | 'plate'>;
}

const at = (name: string) => `${name}@${DEMO_DOMAIN}`;

/** Reads the books of all three businesses, without an account. */
export const DEMO_ACCOUNTANT = at('accountant');

// The phone numbers are of the ranges that each country keeps for fiction.
export const businesses: Record<Region, DemoBusiness> = {
  AU: {
    business: {
      business_name: 'Riverbend Mowing',
      country: 'AU',
      tzid: 'Australia/Brisbane',
      home_address: '52 Barton Road, Hawthorne QLD 4171',
      home_lat: -27.4638,
      home_lng: 153.0611,
      default_start_time: '07:00',
      is_gst_registered: true,
      business_abn: '51 824 753 556',
      invoice_setup_complete: true,
      stripe_account_id: 'acct_riverbend',
      stripe_platform: 'au',
      stripe_onboarded: true,
      stripe_bank_debits: ['payto', 'au_becs_debit'],
      bank_name: 'Riverbend Mowing',
      bank_bsb: '000-000',
      bank_account: '12345678',
      show_bank_on_invoices: true,
      daily_goal: 600,
    },
    people: [
      { email: at('owner'), full_name: 'Mitch Harding', phone: '0491 570 006', role: 'admin' },
      {
        email: at('office'),
        full_name: 'Priya Nair',
        phone: '0491 570 156',
        role: 'office',
        can_autopay: true,
      },
      {
        email: at('crew'),
        full_name: 'Jai Coleman',
        phone: '0491 570 157',
        role: 'operator',
        hourly_rate: 34,
      },
      {
        email: at('crew2'),
        full_name: 'Tess Moroney',
        phone: '0491 570 158',
        role: 'operator',
        hourly_rate: 32,
      },
      {
        email: at('former'),
        full_name: 'Brodie Lang',
        phone: '0491 570 159',
        role: 'operator',
        is_active: false,
      },
    ],
    vehicle: { name: 'White ute', plate: '482 RVB' },
  },
  US: {
    business: {
      business_name: 'Front Range Lawns',
      country: 'US',
      tzid: 'America/Denver',
      home_address: '1175 S Gilpin St, Denver, CO 80210',
      home_lat: 39.6953,
      home_lng: -104.9672,
      default_start_time: '08:00',
      invoice_setup_complete: true,
      payment_instructions: {
        zelle: { on: true, to: '3035550101' },
        venmo: { on: true, handle: 'front-range-lawns' },
        check: { on: true, payable_to: 'Front Range Lawns' },
      },
      daily_goal: 500,
    },
    people: [
      { email: at('owner.us'), full_name: 'Dana Whitlock', phone: '(303) 555-0101', role: 'admin' },
      {
        email: at('crew.us'),
        full_name: 'Luis Ortega',
        phone: '(303) 555-0102',
        role: 'operator',
        hourly_rate: 24,
      },
    ],
    vehicle: { name: 'Pickup', plate: 'FRL-204' },
  },
  // This business hasn't set up its invoices: its tax details aren't confirmed, and it names no way to be paid.
  UK: {
    business: {
      business_name: 'Ashley Down Gardens',
      country: 'GB',
      default_pass_fees: false,
      tzid: 'Europe/London',
      home_address: '31 Sefton Park Road, Bristol BS7 9AN',
      home_lat: 51.4737,
      home_lng: -2.5823,
      default_start_time: '08:30',
      daily_goal: 280,
    },
    people: [
      { email: at('owner.uk'), full_name: 'Gareth Pugh', phone: '07700 900101', role: 'admin' },
      {
        email: at('crew.uk'),
        full_name: 'Molly Tanner',
        phone: '07700 900102',
        role: 'operator',
        hourly_rate: 15,
      },
    ],
  },
};
