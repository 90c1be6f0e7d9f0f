import { randomUUID } from 'node:crypto';
import type { Region } from '../region.ts';
import type { NewRow } from '../rows.ts';

const CLIENTS: Record<Region, [name: string, address: string, lat: number, lng: number, phone: string][]> = {
  AU: [
    ['Margaret Ellison', '14 Riding Road, Hawthorne QLD 4171', -27.4662, 153.0608, '0491 570 110'],
    ['Tom & Jess Barker', '8 Lindsay Street, Hawthorne QLD 4171', -27.4621, 153.0573, '0491 570 313'],
    ['Harold Finch', '31 Gordon Street, Hawthorne QLD 4171', -27.4645, 153.0587, '0491 570 737'],
    ['Sophie Nguyen', '5 Beatrice Street, Hawthorne QLD 4171', -27.4609, 153.0592, '0491 571 266'],
    ['Lakshmi Pillai', '77 Hawthorne Road, Hawthorne QLD 4171', -27.4651, 153.0629, '0491 571 491'],
    ['Malcolm Court', '19 Malcolm Street, Hawthorne QLD 4171', -27.4633, 153.0556, '0491 571 804'],
    ['Dennis Okafor', '42 Park Street, Hawthorne QLD 4171', -27.4678, 153.0595, '0491 572 549'],
    ['Ruth Abernethy', '3 Orchard Street, Hawthorne QLD 4171', -27.4616, 153.0617, '0491 572 665'],
    ['Ben Castellano', '26 Johnston Street, Bulimba QLD 4171', -27.4521, 153.0587, '0491 572 983'],
    ['Amelia Wright', '11 Quinn Street, Bulimba QLD 4171', -27.4538, 153.0609, '0491 573 770'],
    ['George Papadakis', '60 Coutts Street, Bulimba QLD 4171', -27.4502, 153.0621, '0491 573 087'],
    ['Bulimba Dental', '212 Oxford Street, Bulimba QLD 4171', -27.4531, 153.0634, '0491 574 118'],
    ['Nina Volkova', '9 Banya Street, Bulimba QLD 4171', -27.4513, 153.0648, '0491 574 632'],
    ['Peter McAllister', '35 Princess Street, Bulimba QLD 4171', -27.4549, 153.0643, '0491 575 254'],
    ['Yasmin Haddad', '18 Taylor Street, Bulimba QLD 4171', -27.4494, 153.0603, '0491 575 789'],
    ['Frank & Noelene Dwyer', '7 Grosvenor Street, Balmoral QLD 4171', -27.4583, 153.0657, '0491 576 398'],
    ['Chloe Rennick', '54 Pashen Street, Balmoral QLD 4171', -27.4597, 153.0681, '0491 576 801'],
    ['Samuel Adeyemi', '22 Henderson Street, Balmoral QLD 4171', -27.4572, 153.0694, '0491 577 426'],
    ['Ingrid Solberg', '13 Wambool Street, Balmoral QLD 4171', -27.4561, 153.0669, '0491 577 644'],
    ['Mick Delaney', '90 Thynne Road, Morningside QLD 4170', -27.4603, 153.0741, '0491 578 957'],
    ['Grace Liu', '16 Beverley Street, Morningside QLD 4170', -27.4667, 153.0722, '0491 578 148'],
    ['Little Gums Childcare', '40 Pembroke Road, Morningside QLD 4170', -27.4689, 153.0748, '0491 578 888'],
    ['Arthur Simcoe', '28 Agnew Street, Morningside QLD 4170', -27.4705, 153.0701, '0491 579 212'],
    ['Kylie Tran', '61 Richmond Road, Morningside QLD 4170', -27.4641, 153.0769, '0491 579 760'],
    ['Walter Boyd', '4 Algoori Street, Morningside QLD 4170', -27.4718, 153.0733, '0491 579 455'],
  ],
  US: [
    ['Emily Kowalski', '1240 S Franklin St, Denver, CO 80210', 39.6939, -104.9685, '(303) 555-0110'],
    ['Marcus Reed', '1062 S High St, Denver, CO 80209', 39.6974, -104.9661, '(303) 555-0111'],
    ['Hannah & Cole Sutter', '1318 S Race St, Denver, CO 80210', 39.6925, -104.9636, '(303) 555-0112'],
    ['Rosa Delgado', '955 S Vine St, Denver, CO 80209', 39.6993, -104.9624, '(303) 555-0113'],
    ['Walt Jorgensen', '1407 S York St, Denver, CO 80210', 39.6909, -104.9598, '(303) 555-0114'],
    ['Gaylord Street Bakery', '1059 S Gaylord St, Denver, CO 80209', 39.6975, -104.9611, '(303) 555-0115'],
  ],
  UK: [
    ['Eleanor Marsh', '12 Egerton Road, Bristol BS7', 51.4741, -2.5937, '07700 900110'],
    ['Imran Qureshi', '47 Longmead Avenue, Bristol BS7', 51.4768, -2.5951, '07700 900111'],
    ['Fiona & Alan Tregear', '5 Brynland Avenue, Bristol BS7', 51.4752, -2.5889, '07700 900112'],
    ['Beatrix Holloway', '83 Nevil Road, Bristol BS7', 51.4763, -2.5846, '07700 900113'],
    ['Logan Road Church Hall', '20 Logan Road, Bristol BS7', 51.4726, -2.5904, '07700 900114'],
  ],
};

/** Has AutoPay, and signs in on the clients' page. */
export const DEMO_CLIENT = 'sophie.nguyen@mail.example';

const DETAILS: Record<string, Partial<NewRow<'clients'>>> = {
  'Margaret Ellison': { email: 'm.ellison@mail.example', invoice_delivery: 'email' },
  'Tom & Jess Barker': { notes: 'Two dogs: close the side gate.' },
  'Harold Finch': { usual_payment_method: 'cash' },
  'Sophie Nguyen': {
    email: DEMO_CLIENT,
    cc_email: 'minh.nguyen@mail.example',
    invoice_delivery: 'both',
    notes: 'Mow around the veggie patch. The side gate sticks: lift it.',
  },
  'Malcolm Court': { invoice_name: 'Malcolm Court Body Corporate', email: 'strata@malcolmcourt.example' },
  'Ruth Abernethy': { notes: 'Hard of hearing: send a text instead of calling.', invoice_delivery: 'sms' },
  'Bulimba Dental': { notes: 'Before 8:00, while the car park is empty.', preferred_day_of_week: 6 },
  'Peter McAllister': { notes: 'The key of the back gate is under the blue pot.' },
  'Ingrid Solberg': { notes: 'Leave the clippings for the compost.' },
  'Arthur Simcoe': { ndis_number: '430000000', gst_free: true },
  'Walter Boyd': { archived: true, notes: 'Moved to Cairns.' },
  'Hannah & Cole Sutter': { email: 'sutters@mail.example' },
  'Rosa Delgado': { email: 'rosa.delgado@mail.example' },
  'Marcus Reed': { usual_payment_method: 'venmo' },
  'Walt Jorgensen': { usual_payment_method: 'check' },
  'Fiona & Alan Tregear': { notes: 'The side passage is narrow: take the small mower.' },
  'Beatrix Holloway': { usual_payment_method: 'bank_transfer' },
};

/** The stand-in for the card processor declines Mick's card. */
const AUTOPAY: Record<string, { customer: string; brand: string; method: string; limit: number }> = {
  'Sophie Nguyen': { customer: 'cus_sophie', brand: 'card', method: 'pm_sophie', limit: 200 },
  'Lakshmi Pillai': { customer: 'cus_lakshmi', brand: 'card', method: 'pm_lakshmi', limit: 120 },
  'Bulimba Dental': { customer: 'cus_dental', brand: 'payto', method: 'pm_dental', limit: 500 },
  'Mick Delaney': { customer: 'cus_mick', brand: 'card', method: 'pm_lacks_funds', limit: 200 },
};

export const demoAuthorities = (clients: ReturnType<typeof demoClients>): NewRow<'payment_authorities'>[] =>
  clients.flatMap(({ id, user_id, name }) => {
    const saved = AUTOPAY[name];
    if (!saved) return [];
    return {
      merchant_id: user_id,
      client_id: id,
      brand: saved.brand,
      ...(saved.brand === 'card' && { card_name: 'Visa', last4: '4242' }),
      platform_customer_id: saved.customer,
      platform_payment_method_id: saved.method,
      max_amount: saved.limit,
      max_amount_cents: saved.limit * 100,
    };
  });

export function demoClients(region: Region, businessId: string): (NewRow<'clients'> & { id: string })[] {
  return CLIENTS[region].map(([name, address_text, lat, lng, phone]) => ({
    id: randomUUID(),
    user_id: businessId,
    name,
    address_text,
    lat,
    lng,
    phone,
    stripe_customer_id: AUTOPAY[name]?.customer ?? null,
    ...DETAILS[name],
  }));
}
