import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ensureBrowser } from './chromium.ts';

test('a browser that lacks a library of the system counts as none, and the way out is named', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const program = join(folder, 'chrome');
  writeFileSync(program, '#!/bin/sh\necho "cannot open libnss3.so" >&2\nexit 127\n', { mode: 0o755 });
  vi.stubEnv('CHROME_PATH', program);
  onTestFinished(() => void vi.unstubAllEnvs());

  const { ok, output } = await ensureBrowser();
  expect(ok).toBe(false);
  expect(output).toMatch(/^cannot open libnss3\.so\n.*install Chromium/);
});
