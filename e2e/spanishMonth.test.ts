import { expect, test } from 'vitest';
import { fromMenu, openClient, showSeasons } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { card } from './support/home.ts';
import {
  billDay,
  bookForKit,
  deleteBusiness,
  describeBusiness,
  giveToKit,
  hireKit,
  importClients,
  type NewBusiness,
  payByLink,
  refund,
  saveCard,
  signUp,
  takeCards,
} from './support/newBusiness.ts';
import type { Phone } from './support/phone.ts';
import { untilSaved } from './support/settings.ts';
import { signInToTeam } from './support/signIn.ts';
import { textsNotInSpanish } from './support/spanish.ts';
import { amountOf, exported, totalsOf } from './support/taxScreen.ts';
import { confirm, field, untilClosed, pickCrew, tap, typeService, wizard } from './support/wizard.ts';

const demo = freshDemo();

/**
 * Today's work, in dollars. Sales tax of 8.25 % comes on top of each price, and then what a card payment costs:
 * 2.9 % of all that the client pays, and $1.
 *
 *                                       price     tax    fee    pays
 *   Abe   charged by AutoPay               45    3.71   2.48   51.19
 *   Bea   pays by the link in her mail    130   10.73   5.23  145.96
 *   Cal   pays by Zelle, without a fee     62    5.12          67.12
 *   Dee   pays by link, and gets it back   90    7.43   3.94  101.37
 *
 *   Done                    327.00    all four, before tax
 *   Received                338.65    365.64 from all four, less 26.99 of tax
 *   Given back               93.94    101.37 to Dee, less 7.43 of tax
 *   Card fees                11.65    Dee's isn't given back
 *   Fuel                     40.00    no tax on it can be claimed
 *   Profit                  193.06    338.65 - 93.94 - 11.65 - 40.00
 *   Sales tax to hand on     19.56    without Dee's
 *   On the card account     185.50    48.71 + 140.73 + 97.43 - 101.37
 */
const WORK = [
  { client: 'Abe Hill', service: 'Mowing', price: 45, pays: '$51.19' },
  { client: 'Bea Cole', service: 'Hedging', price: 130, pays: '$145.96' },
  { client: 'Cal Dunn', service: 'Gutters', price: 62, pays: '$67.12' },
  { client: 'Dee Eley', service: 'Weeding', price: 90, pays: '$101.37' },
];
const ADDRESSES = {
  'Abe Hill': '1240 S Franklin St, Denver, CO 80210',
  'Bea Cole': '1062 S High St, Denver, CO 80209',
  'Cal Dunn': '1318 S Race St, Denver, CO 80210',
  'Dee Eley': '955 S Vine St, Denver, CO 80209',
  'Gil Park': '1407 S York St, Denver, CO 80210',
};
const HOME = '1175 S Gilpin St';
const EMAIL = 'luz@luzs.example';

/** Texts that may stay English: names of the trade and of papers for clients, and what people have typed. */
const NAMES = [
  'Sample Labs',
  'Tax ID (EIN)',
  'Visa',
  'INV',
  'Service agreement',
  'Denver, CO 80210',
  // Her time zone, whichever it is now
  'Etc/GMT',
  'Atlantic/Reykjavik',
  'Luz Lawns',
  'Luz Vega',
  EMAIL,
  HOME,
  'Kit',
  'Gasolina',
  ...WORK.map(({ service }) => service),
  ...Object.entries(ADDRESSES).flatMap(([name, address]) => {
    const login = name.split(' ')[0]!;
    return [name, login, `${login}@clients.example`, address];
  }),
];

async function readsSpanish(phone: Phone): Promise<void> {
  await untilSheetsSettled(phone);
  // A note from before the language was chosen disappears by itself.
  await expect.poll(() => textsNotInSpanish(phone, NAMES)).toEqual([]);
}

test(
  'an American owner who reads Spanish earns, and every screen and file has the same cents',
  { timeout: 600_000 },
  async () => {
    const luz = await signUp(demo, {
      region: 'US',
      email: EMAIL,
      businessName: 'Luz Lawns',
      inSpanish: true,
    });
    const { phone } = luz;
    const day = (fromToday: number) => luz.today.add({ days: fromToday }).toString();
    await readsSpanish(phone);
    await setUpMoney(luz);
    await importClients(phone, ADDRESSES);
    await readsSpanish(phone);
    await hireKit(phone);
    await readsSpanish(phone);
    await fromMenu(phone, 'Inicio');
    for (const visit of WORK) await bookForKit(phone, visit, day(0));
    await sees(phone, 'Agendado (4): $327');

    const client = await luz.newPhone();
    const price = await offerSeason(luz, client, day(1));
    await signContract(luz, client, price);

    await workKitsDay(luz);
    await saveCard(luz, client, 'Abe Hill');
    await closeDay(luz);
    await payByLink(luz, client, 'bea', '$145.96');
    await payByLink(luz, client, 'dee', '$101.37');
    await refund(luz, 'Dee Eley');
    await recordCalsZelle(luz);
    await logFuel(phone);

    await compareScreens(phone);
    await compareFiles(phone);
    await deleteBusiness(luz, 5);
  },
);

/** She charges sales tax, and takes Zelle and cards. */
async function setUpMoney(luz: NewBusiness): Promise<void> {
  const { phone } = luz;
  await fromMenu(phone, 'Ajustes');
  await readsSpanish(phone);
  await describeBusiness(luz, HOME, 'Luz Vega');
  await button(phone, /^Banco e impuestos/).tap();
  await button(phone, 'Datos de impuestos').tap();
  await phone.getByRole('radio', { name: 'Sí, cobro Impuesto sobre ventas' }).tap();
  await enter(phone.getByRole('textbox', { name: /^Tasa de/ }), '8.25');
  await readsSpanish(phone);
  await button(phone, 'Guardar y continuar').tap();
  await phone.getByRole('dialog').waitFor({ state: 'detached' });
  await button(phone, 'Atrás').tap();

  await button(phone, /^Pagos/).tap();
  await phone.getByRole('switch', { name: 'Zelle' }).tap();
  await enter(phone.getByRole('textbox', { name: /Zelle/ }), EMAIL);
  await untilSaved(phone);
  await readsSpanish(phone);
  await button(phone, 'Atrás').tap();
  await takeCards(phone);
}

/** Weekly mowing for Gil, who accepts it. Returns its price, in which the tax is included. */
async function offerSeason({ phone, linkFor }: NewBusiness, client: Phone, firstVisit: string) {
  await openClient(phone, 'Gil Park');
  await button(phone, 'Empezar una temporada para este cliente').tap();
  await enter(field(phone, 'Duración'), '30');
  await typeService(phone, 'Mowing', 45);
  await tap(phone, 'Siguiente');
  await tap(phone, 'Buscar horario');
  await giveToKit(phone, firstVisit);
  await tap(phone, 'Siguiente');
  await tap(phone, /^~3 meses/);
  await tap(phone, 'Revisar');
  await readsSpanish(phone);
  await tap(phone, 'Enviar para aprobar');
  await tap(phone, /^Correo,/);
  await sees(wizard(phone), 'Enviada para aprobar');
  await tap(phone, 'Listo');
  await untilClosed(phone);
  await button(phone, 'Atrás').tap();

  await client.goto(linkFor('gil'));
  await button(client, 'Accept').tap();
  await sees(client, /^Accepted on/);
  return (await amountOf(client, 'Total'))!;
}

/** Books the season's first visit. Gil, who speaks English, signs the contract. */
async function signContract({ phone, linkFor }: NewBusiness, client: Phone, price: string): Promise<void> {
  await showSeasons(phone);
  await readsSpanish(phone);
  await button(phone, 'Agendar primera visita').tap();
  await enter(field(phone, 'Duración'), '30');
  await tap(phone, 'Siguiente');
  await pickCrew(phone, 'Kit');
  await tap(phone, 'Siguiente');
  await sees(wizard(phone), 'Elige un horario');
  await confirm(phone);
  await untilClosed(phone);
  await sees(phone, 'Activas (1)'); // his card has moved there

  await button(phone, /^Gil Park/).tap();
  await button(sheet(phone), 'Agregar contrato').tap();
  await button(sheet(phone), /^Usar la plantilla/).tap();
  await button(phone, 'English').tap();
  await readsSpanish(phone);
  await button(sheet(phone), 'Revisar contrato').tap();
  await sees(phone, `The season price is ${price}, including applicable tax`);
  await button(sheet(phone), 'Enviar por correo').tap();
  await sees(phone, 'Contrato enviado por correo a Gil Park.');

  await client.goto(linkFor('gil'));
  await enter(client.getByLabel('Type your full name'), 'Gil Park');
  await button(client, 'Accept').tap();
  await sees(client, /^Accepted on .* by Gil Park/);
  await button(sheet(phone), 'Cerrar').tap();
  await fromMenu(phone, 'Inicio');
  await openClient(phone, 'Gil Park');
  await sees(phone, /^Contrato firmado el /);
  await readsSpanish(phone);
  await button(phone, 'Atrás').tap();
}

async function workKitsDay({ email, newPhone }: NewBusiness): Promise<void> {
  const kits = await newPhone();
  await signInToTeam(kits, email, 'kit', 'kit-pass-1');
  await button(kits, 'Got it').tap();
  for (const { client } of WORK) await button(card(kits, client), 'DONE').tap();
  await sees(kits, '4/4 done');
}

/** The review has the prices before tax, and says so. */
async function closeDay(luz: NewBusiness): Promise<void> {
  const { phone } = luz;
  await fromMenu(phone, 'Inicio');
  await button(phone, 'CERRAR DÍA').tap();
  await sees(sheet(phone), '4 trabajos por facturar · $327');
  expect(await sheet(phone).innerText()).toMatch(/GANADO\s+\$327\s+COMPLETADOS\s+4\/4/);
  await readsSpanish(phone);
  await billDay(luz, { charged: '$45.00', invoices: 3 });
}

async function recordCalsZelle({ phone, mailTo }: NewBusiness): Promise<void> {
  expect(mailTo('cal')).toMatch(
    /Total: \$70\.15\s+How to pay\s+You pay \$70\.15 online.* In any other way you pay \$67\.12\.\s+Zelle: send to luz@luzs\.example/,
  );
  await fromMenu(phone, /^Facturas/);
  await button(phone, 'Por cobrar (1) $67').waitFor();
  await button(phone, /^Cal Dunn, Gutters/)
    .getByText('$67.12')
    .tap();
  await readsSpanish(phone);
  await button(sheet(phone), 'Marcar pagado').tap();
  await button(phone, 'Por cobrar (0) $0').waitFor();
}

async function logFuel(phone: Phone): Promise<void> {
  const next = (name: string | RegExp) => button(sheet(phone), name).tap();
  await fromMenu(phone, 'Gastos');
  await button(phone, 'Agregar gasto').tap();
  await next(/^Sin recibo/);
  await enter(sheet(phone).getByLabel('Describe el gasto', { exact: true }), 'Gasolina');
  await next('Siguiente');
  await enter(sheet(phone).getByLabel('¿Cuánto fue?', { exact: true }), '40');
  await next('Siguiente');
  await next(/^Combustible para máquinas/);
  await sees(phone, '¿Impuesto sobre ventas incluido?');
  await readsSpanish(phone);
  await next(/^Sí/);
  await next('Hoy — Guardar');
  await next('Listo');
  await sees(phone, '$40.00');
  await readsSpanish(phone);
}

async function compareScreens(phone: Phone): Promise<void> {
  await fromMenu(phone, 'Inicio');
  await sees(phone, 'Equipo: 4/4 listos · $327');
  await readsSpanish(phone);

  // What Abe, Bea and Cal paid
  await fromMenu(phone, /^Facturas/);
  await button(phone, 'Pagado (3) $264').waitFor();
  await readsSpanish(phone);
  await phone.getByRole('tab', { name: 'Pagos' }).tap();
  await sees(phone, '$185.50 disponibles ahora');
  for (const { client, pays } of WORK) await button(phone, new RegExp(`^${client}\\s+\\${pays}`)).waitFor();
  await readsSpanish(phone);

  // A client's page counts the work, before tax.
  await openClient(phone, 'Cal Dunn');
  await phone.getByRole('tab', { name: 'Facturas' }).tap();
  await expect.poll(() => amountOf(phone, 'TOTAL GANADO')).toBe('$62');
  await readsSpanish(phone);
  await button(phone, 'Atrás').tap();

  await fromMenu(phone, 'Impuestos');
  await sees(phone, /^Ingresos recibidos/);
  const figures = {
    'Ingresos recibidos, sin el impuesto cobrado y antes de reembolsos': '$338.65',
    'Comisiones de tarjeta (pagos de Tavrel)': '$-11.65',
    'Reembolsos hechos (sin Impuesto sobre ventas)': '$-93.94',
    Gastos: '$-40.00',
    'Ganancia neta (antes del impuesto sobre la renta)': '$193.06',
    'Impuesto sobre ventas COBRADO': '$19.56',
    'Impuesto sobre ventas NETO POR PAGAR': '$19.56',
  };
  for (const [label, amount] of Object.entries(figures))
    await expect.poll(() => amountOf(phone, label), { message: label }).toBe(amount);
  await readsSpanish(phone);
}

/** The accountant's tables are in English. */
async function compareFiles(phone: Phone): Promise<void> {
  const statement = await exported(phone, 'Ganancias y pérdidas');
  expect(statement).toContain('Combustible para máquinas,,-40.00');
  expect(statement).toContain('Ganancia neta (antes del impuesto sobre la renta),,,193.06');
  // Before tax, tax, with tax, fee, and what is left of it without the tax
  expect(totalsOf(await exported(phone, 'Ingresos'), 5)).toEqual([24_471, 1956, 26_427, 1165, 23_306]);
  expect(await exported(phone, 'Gastos')).toContain(',Gasolina,40.00,0.00,40.00,');
  // Each invoice as it was paid, also Dee's. Here the tax is part of what was received.
  const invoices = await exported(phone, 'Todas las facturas para mi contador');
  for (const invoice of [
    '"Abe Hill","Mowing","PAID",51.19,3.71,47.48,2.48,48.71,',
    '"Bea Cole","Hedging","PAID",145.96,10.73,135.23,5.23,140.73,',
    '"Cal Dunn","Gutters","PAID",67.12,5.12,62.00,0.00,67.12,',
    '"Dee Eley","Weeding","REFUNDED",101.37,7.43,93.94,3.94,-3.94,',
  ])
    expect(invoices).toContain(invoice);
  expect(invoices.trim().split('\n')).toHaveLength(5);
}
