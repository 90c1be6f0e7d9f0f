import { Hono } from 'hono';
import { addressOf } from '../addresses.ts';
import { outsideKey, type RegionKeys } from '../keys.ts';
import { REGIONS, type Region, type RegionSetup, type Service } from '../region.ts';
import { appleService, appleSettings } from './apple.ts';
import { auBankApi } from './banks/auApi.ts';
import { banksWebhookSecret, TEST_INSTITUTION } from './banks/banks.ts';
import { bankPages } from './banks/pages.ts';
import { cardService } from './cards/api.ts';
import { webhookSecret } from './cards/events.ts';
import { cardPages } from './cards/pages.ts';
import { chatService } from './chat.ts';
import { mailService, mailSettings } from './mail.ts';
import { mailboxService, mailboxSettings } from './mailboxes.ts';
import { modelService } from './model.ts';
import { outboxPage } from './outboxPage.ts';
import { placesService } from './places.ts';
import { pushService } from './push.ts';
import { roadService } from './roads.ts';
import { replyToText, smsService, smsSettings } from './sms.ts';
import { supportDesk } from './supportDesk.ts';
import { weatherService } from './weather.ts';

/**
 * Each stands in for a service of another company, under /NAME/. The setting NAME_URL holds its address, and NAME_KEY
 * the region's own key for it. Faults are planned with the backend's `faults`.
 */
const STAND_INS: Record<string, (setup: RegionSetup) => Service> = {
  mail: mailService,
  sms: smsService,
  push: pushService,
  chat: chatService,
  cards: cardService,
  roads: roadService,
  model: () => modelService,
};

export function outsideService(regions: Record<Region, RegionSetup>): Service {
  const app = new Hono();
  app.get('/outbox', (c) => c.html(outboxPage(regions), 200, { 'cache-control': 'no-store' }));
  app.post('/outbox/:id', async (c) => {
    const { reply } = await c.req.parseBody<{ reply: string }>();
    for (const setup of Object.values(regions)) {
      const text = setup.outbox.list().find(({ id, kind }) => kind === 'sms' && id === c.req.param('id'));
      if (text) await replyToText(setup, text, reply);
    }
    return c.redirect('/outbox', 303);
  });
  app.route('/support', supportDesk(regions));
  app.route('/card-pages', cardPages(regions));
  app.route('/bank-pages', bankPages(regions));
  for (const region of REGIONS) {
    app.route(`/mailboxes/${region}`, mailboxService(regions[region]));
    app.route(`/banks/${region}`, auBankApi(regions[region]));
    app.route(`/apple/${region}`, appleService(regions[region]));
  }
  app.all('/weather/*', (c) => weatherService(c.req.raw));
  const keysOf = (name: string) => REGIONS.map((region) => outsideKey(name, region, regions[region].keys));
  const places = placesService(keysOf('places'), keysOf('newer-places'));
  app.all('/places/*', (c) => places(c.req.raw));
  for (const [name, standIn] of Object.entries(STAND_INS)) {
    const serviceByKey = new Map(
      REGIONS.map((region) => [outsideKey(name, region, regions[region].keys), standIn(regions[region])]),
    );
    app.all(`/${name}/*`, (c) => {
      const key = keyIn(c.req.header('authorization')) ?? c.req.query('apiKey') ?? '';
      const service = serviceByKey.get(key);
      return service ? service(c.req.raw) : c.json({ message: 'Unknown key' }, 401);
    });
  }
  return async (request) => app.fetch(request);
}

/** A bearer token, or the password of basic authentication. */
function keyIn(authorization = ''): string | undefined {
  const [, scheme, value] = /^(bearer|basic) (.+)$/i.exec(authorization) ?? [];
  return scheme?.toLowerCase() === 'basic' ? Buffer.from(value!, 'base64').toString().split(':')[1] : value;
}

export function outsideSettings(region: Region, keys: RegionKeys): Record<string, string> {
  const addressesAndKeys = Object.fromEntries(
    [...Object.keys(STAND_INS), 'places'].flatMap((name) => [
      [`${name.toUpperCase()}_URL`, `${addressOf('outside')}/${name}`],
      [`${name.toUpperCase()}_KEY`, outsideKey(name, region, keys)],
    ]),
  );
  return {
    ...addressesAndKeys,
    PLACES_API_URL: `${addressOf('outside')}/places`,
    ...mailSettings(region, keys),
    ...mailboxSettings(region, keys),
    ...appleSettings(region, keys),
    ...smsSettings,
    CARDS_WEBHOOK_SECRET: webhookSecret(region, keys),
    CARDS_CONNECT_WEBHOOK_SECRET: webhookSecret(region, keys, 'accounts'),
    CARDS_PUBLISHABLE_KEY: `pk_test_${region}`,
    CARDS_CONNECT_URL: `${addressOf('outside')}/card-pages/${region}/connect`,
    CARDS_CLIENT_ID: `ca_${region}`,
    BANKS_URL: `${addressOf('outside')}/banks/${region}`,
    BANKS_CLIENT_ID: `banks-${region}`,
    BANKS_KEY: outsideKey('banks', region, keys),
    BANKS_WEBHOOK_SECRET: banksWebhookSecret(region, keys),
    BANKS_TEST_INSTITUTION: TEST_INSTITUTION,
    BANK_SHEET_URL: `${addressOf('outside')}/bank-pages/${region}`,
  };
}
