import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, onTestFinished, test, vi } from 'vitest';
import { deleteData } from './commands/reset.ts';
import { connect, databasesDir, startPostgres } from './postgres.ts';

test('data outlives a kill of the starter, and a reset beside the next start', async () => {
  const parent = mkdtempSync(join(tmpdir(), 'tavrel-postgres-'));
  const home = join(parent, 'a project that lies deep', 'd'.repeat(100));
  const dir = databasesDir(home);
  onTestFinished(() => {
    for (const folder of [dir, parent]) rmSync(folder, { recursive: true, force: true });
  });

  const script = `
    const { connect, startPostgres } = await import(${JSON.stringify(import.meta.resolve('./postgres.ts'))});
    const server = await startPostgres(${JSON.stringify(dir)}, { durable: true });
    const db = connect(server, 'template1', 'supabase_admin');
    await db.query('create table kept as select 7 as number');
    console.log(server.socketDir);`;
  const starter = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [written] = (await once(starter.stdout.setEncoding('utf8'), 'data')) as [string];
  starter.kill('SIGKILL');

  const server = await startPostgres(dir, { durable: true });
  onTestFinished(() => server.stop());
  await expect(deleteData(home)).rejects.toThrow('in use by another start');
  const db = connect(server, 'template1', 'supabase_admin');
  expect((await db.query('select number from kept')).rows).toEqual([{ number: 7 }]);
  await db.end();
  await vi.waitFor(() => expect(existsSync(written.trim())).toBe(false));
});

test('what is set for other servers changes nothing, even if ours was killed before it listened', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'tavrel-postgres-'));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  await (await startPostgres(dir, { durable: false })).stop();
  writeFileSync(join(dir, 'data/postmaster.pid'), `999999\n${dir}/data\n1700000000\n5432\n`);
  vi.stubEnv('PGHOST', inject('socketDir'));
  vi.stubEnv('PGSSLMODE', 'require');
  onTestFinished(() => void vi.unstubAllEnvs());
  const server = await startPostgres(dir, { durable: false });
  onTestFinished(() => server.stop());
  const db = connect(server, 'template1', 'supabase_admin');
  expect((await db.query('select 7 as number')).rows).toEqual([{ number: 7 }]);
  await db.end();
});
