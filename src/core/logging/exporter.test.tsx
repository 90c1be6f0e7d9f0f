import { beforeEach, expect, test, vi } from 'vitest';
import { connectReplay } from '@/root/replaySteps';
import { __registerToastHost, toastError } from '@/core/dialogs';
import { initRegionalClient } from '@/core/backend/client';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { syncOfflineActions } from '@/core/offline/replay';
import { createClientOffline } from '@/core/offline/writers';
import { t } from '@/i18n/messages';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { storage } from '@/platform/storage';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { breadcrumb, getBreadcrumbs } from './breadcrumbs';
import { DebugLogStore } from './debugLogStore';
import { LogExporter } from './exporter';
import { logger } from './logger';

vi.mock('@/platform/share', () => ({ shareFile: vi.fn() }));

const backend = freshBackend();
const REPORT = { path: '/functions/v1/send-debug-report' };

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('the debug log goes into a file to share; a phone that can not share says so', async () => {
  const toast = vi.fn();
  __registerToastHost(toast);
  vi.mocked(shareFile).mockResolvedValue('unavailable');
  logger.logEvent('job_done');
  await LogExporter.exportLogs();

  const [path, { title }] = vi.mocked(shareFile).mock.lastCall!;
  expect(path).toMatch(/^cache\/tavrel_debug_\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.jsonl$/);
  expect(title).toBe('Share Debug Log');
  const [header, ...records] = (await files.read(path))
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line));
  expect(header).toMatchObject({ installId: 'unknown', sessionId: logger.getSessionId() });
  expect(records).toMatchObject([{ name: 'job_done' }, { name: 'user_action' }]);
  expect(toast.mock.lastCall).toMatchObject([{ message: 'Sharing is not available on this device' }]);
});

test('a report needs a signed-in user, and tells when it did not arrive', async () => {
  await initRegionalClient();
  expect(await LogExporter.sendReport()).toEqual({ success: false, error: new Error('Session unavailable') });
  expect(backend.faults.requests(REPORT)).toEqual([]);

  await signInApp(backend, 'crew');
  backend.faults.next(REPORT, { status: 500 });
  expect(await LogExporter.sendReport()).toMatchObject({ success: false });

  breadcrumb('action', 'settings_open');
  logger.logEvent('job_done');
  expect(await LogExporter.sendReport('Manual debug report')).toEqual({ success: true });
  const { rows } = await backend.regions.AU.db.query('select body from debug_reports');
  expect(rows).toHaveLength(1);
  const { logs, ...report } = rows[0].body;
  expect(logs.trimEnd().split('\n').at(-1)).toContain('"job_done"');
  expect(report).toMatchObject({
    context: 'Manual debug report',
    user_id: people.crew.id,
    session_id: logger.getSessionId(),
    app_version: '1.0.0',
    network: { isConnected: true },
    device: { os: 'android', osVersion: navigator.userAgent },
  });
  expect(report.breadcrumbs.at(-1)).toMatchObject({ cat: 'action', msg: 'settings_open' });
});

test('a refused client is known in the diagnostics by its fields alone', async () => {
  connectReplay();
  await signInApp(backend, 'crew');
  setCachedUserId(people.crew.id);
  setCachedBusinessId(people.owner.id);
  const phone = '0412 555 019';
  const typed = { name: 'Ada Fern', notes: 'Key under the fern pot', phone, phones: [phone] };
  await createClientOffline({ ...aClient(), ...typed, address_text: '12 Old Mill Road' });
  await syncOfflineActions();
  toastError(t('jobCard.emailBouncedBody', { name: typed.name }));

  const records = await DebugLogStore.getAll();
  expect(records).toMatch(/sync_action_failed.*address_text/);
  expect(records).toContain('The last email for {name}');
  const told = records + JSON.stringify(getBreadcrumbs()) + (await storage.get('@tavrel_remote_events_v2'));
  expect(told).not.toMatch(/412 ?555 ?019|Old Mill|Ada|Key under/);
});
