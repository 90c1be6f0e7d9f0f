import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { pictures } from '@/platform/pictures';
import { getExclusiveWork, noteExclusiveWork } from '../screen/exclusiveWork';
import { settingsStore } from '../screen/store';
import { pickAndUploadLogo } from './logo';

const backend = freshBackend();
const phone = ownerSettings(backend);
const UPLOAD = { method: 'POST', path: /^\/storage\/v1\/object\/logos\// };

const pick = vi.spyOn(pictures.gallery, 'pick');
vi.spyOn(pictures, 'toJpeg').mockImplementation(async (uri) => uri); // the test's browser draws nothing
const askPermission = vi.spyOn(pictures.gallery, 'askPermission');

const aLogo = async () => ({ uri: URL.createObjectURL(new Blob(['a logo'])), width: 8, height: 8 });

beforeEach(() => {
  pick.mockReset().mockImplementation(aLogo);
  askPermission.mockReset().mockResolvedValue({ granted: true, canAskAgain: true });
});

async function stored(): Promise<{ phone: string; logo_url: string | null }> {
  const sql = 'select phone, logo_url from profiles where id = $1';
  return (await backend.regions.AU.db.query(sql, [people.owner.id])).rows[0];
}

test('a logo chosen right after another edit stays, as does the edit', async () => {
  phone.edit({ phone: '0412 555 100' });
  const save = backend.faults.next({ method: 'PATCH', path: '/rest/v1/profiles', body: '0412' }, 'stall');
  const saving = settingsStore().runSettingsSave();
  await pickAndUploadLogo();
  save.release();
  await saving;

  const { logo_url, ...others } = await stored();
  expect(others).toEqual({ phone: '0412 555 100' });
  expect(settingsStore().get().profile.logo_url).toBe(logo_url);
  // Clients see the logo without signing in.
  expect(await (await fetch(logo_url!)).text()).toBe('a logo');
  expect(phone.toasts).toEqual([]);
});

test('a logo that can’t be stored leaves the old one', async () => {
  const before = await stored();
  backend.faults.next(UPLOAD, 'cut');
  await pickAndUploadLogo();
  expect(phone.toasts).toEqual([t('common.dbErrNoConnection')]);
  expect(await stored()).toEqual(before);
  expect(getExclusiveWork().isUploadingLogo).toBe(false);
});

test('without a permission it says so, and leads to the phone’s settings where only they help', async () => {
  const openSettings = vi.spyOn(links, 'openSettings').mockResolvedValue();
  askPermission.mockResolvedValueOnce({ granted: false, canAskAgain: true });
  await pickAndUploadLogo();
  expect(phone.toasts).toEqual([t('settings.logoPermission')]);
  expect(openSettings).not.toHaveBeenCalled();

  askPermission.mockResolvedValueOnce({ granted: false, canAskAgain: false });
  await pickAndUploadLogo();
  expect(openSettings).toHaveBeenCalledOnce();
  expect(pick).not.toHaveBeenCalled();
});

test('nothing is uploaded once the app restarts into an update', async () => {
  pick.mockImplementation(async () => {
    noteExclusiveWork({ isRestarting: true });
    return aLogo();
  });
  await pickAndUploadLogo();
  noteExclusiveWork({ isRestarting: false });
  expect(backend.faults.requests(UPLOAD)).toEqual([]);
});
