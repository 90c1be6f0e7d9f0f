import { expect, test, vi } from 'vitest';
import { openClient, showSeasons } from './support/clientList.ts';
import { seasonalBusiness } from './support/seasonalBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, sees, sheet } from './support/fingers.ts';

const demo = freshDemo();

test('a contract for a season promises what the season bills, and goes out as a link', async () => {
  const dana = await seasonalBusiness(demo);
  const phone = await dana.phoneOf('Dana');
  await phone.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await showSeasons(phone);
  await button(phone, /^Gil Park/).tap();
  await button(sheet(phone), 'Add a contract').tap();
  await button(sheet(phone), /^Use the Tavrel template/).tap();
  await phone.getByRole('checkbox', { name: 'Link to the Mowing seasonal plan', checked: true }).waitFor();
  await button(sheet(phone), 'Review contract').tap();

  const firstDue = dana.today.subtract({ months: 1 }).with({ day: 15 });
  const inWords = firstDue.toLocaleString('en-US', { dateStyle: 'long' });
  await sees(phone, new RegExp(`paid in 3 installments of \\$150\\.00\\. Due dates: ${inWords},`));
  expect(await phone.getByText(/^Texas: A buyer who cancels/).count()).toBe(2);
  await button(sheet(phone), 'Share the link').tap();
  await button(sheet(phone), /^Service agreement: Mowing, Sent/).waitFor();
  expect(await phone.evaluate(() => navigator.clipboard.readText())).toMatch(
    /^Hi Gil, Dana’s Lawns sent you .*\/contract\?t=\w+$/,
  );
});

test('the business sends a PDF of its own', async () => {
  const dana = await seasonalBusiness(demo);
  const phone = await dana.phoneOf('Dana');
  await openClient(phone, 'Abe');
  await button(phone, 'New contract').tap();
  await button(phone, /^Upload your own PDF/).tap();
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, /^Choose a PDF/).tap(),
  ]);
  const buffer = Buffer.from('%PDF-1.4 Lawn care');
  await chooser.setFiles({ name: 'Lawn care.pdf', mimeType: 'application/pdf', buffer });
  await button(phone, 'Lawn care.pdf, Tap to choose a different file').waitFor();
  await button(phone, 'Review').tap();
  await button(phone, 'Save as draft').tap();
  await sees(phone, 'Contract saved as a draft.');

  const contract = (state: string) => button(phone, new RegExp(`^Lawn care, ${state},`));
  await contract('Draft').tap();
  await button(sheet(phone), 'Delete draft').waitFor();
  expect(await button(sheet(phone), 'Edit').count()).toBe(0);
  await button(sheet(phone), 'Send').tap();
  await button(sheet(phone), 'Send by email').tap();
  await sees(phone, 'Contract emailed to Abe.');
  await contract('Sent').waitFor();
  await dana.query('update contracts set viewed_at = now() where user_id = $1');
  // The first pull only scrolls to the top.
  await vi.waitFor(
    async () => {
      await drag(phone, button(phone, 'Add property'), 0, 300);
      await contract('Viewed').waitFor({ timeout: 3000 });
    },
    { timeout: 30_000 },
  );
  await contract('Viewed').tap();
  await button(sheet(phone), 'View').tap();
  const [request] = await Promise.all([
    phone.context().waitForEvent('request', (each) => /contract-documents.*token=/.test(each.url())),
    button(sheet(phone), 'Open the PDF').tap(),
  ]);
  const pdf = await fetch(request.url());
  expect(await pdf.text()).toBe(buffer.toString());
});

test('the editor speaks Spanish, and so does a new contract', async () => {
  const dana = await seasonalBusiness(demo);
  const phone = await dana.phoneOf('Dana');
  await phone.addInitScript(() => Object.defineProperty(navigator, 'languages', { value: ['es-US'] }));
  await phone.reload();
  await button(phone, /^Menú/).tap();
  await button(sheet(phone), /^Clientes/).tap();
  await button(phone, /^(De t|T)emporada/).tap();
  await button(phone, /^Gil Park/).tap();
  await button(sheet(phone), 'Agregar contrato').tap();
  await button(sheet(phone), /^Usar la plantilla/).tap();
  await phone.getByRole('button', { name: 'Español', pressed: true }).waitFor();
  const english = /\b(contract|plan bills|client|service|notice|what|price|review|the|and|your)\b/i;
  expect(await sheet(phone).innerText()).not.toMatch(english);
  await button(sheet(phone), 'Revisar').tap();
  await sees(phone, /pagado en 3 cuotas de \$150\.00/);
  expect(await sheet(phone).innerText()).not.toMatch(english);
});
