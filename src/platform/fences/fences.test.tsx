import { closePage, movePhoneTo as movePhone } from '../../../tests/support/browserPlace';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Fence } from './types';

const HOME = 10;
const JOB = 10.01;
const fence = (id: string, latitude: number): Fence => ({ id, latitude, longitude: 20, radius: 150 });

const moveTo = (latitude: number) => movePhone(latitude, 20);

let heard: string[];

/** Opens the page, or opens it again. */
async function openPage() {
  closePage();
  vi.resetModules();
  const { fences } = await import('.');
  for (const task of ['timer', 'mileage']) {
    fences!.onCrossing(task, async (crossing) => {
      heard.push(`${task} ${crossing.type} ${crossing.fence.id}`);
      if (crossing.fence.id === 'broken') throw new Error('broken');
    });
  }
  return fences!;
}

beforeEach(() => {
  localStorage.clear();
  heard = [];
  moveTo(HOME);
});

async function news(): Promise<string[]> {
  await new Promise((resolve) => setTimeout(resolve));
  return heard.splice(0);
}

test('a browser reports each fence once, then each crossing', async () => {
  const fences = await openPage();
  await fences.watch('timer', [fence('broken', HOME), fence('job', JOB)]);
  await fences.watch('mileage', [fence('start', HOME)]);
  expect(await news()).toEqual(['timer enter broken', 'timer exit job', 'mileage enter start']);
  moveTo(JOB);
  expect(await news()).toEqual(['timer exit broken', 'timer enter job', 'mileage exit start']);
  moveTo(JOB + 0.001);
  expect(await news()).toEqual([]);

  await fences.stop('timer');
  moveTo(HOME);
  expect(await news()).toEqual(['mileage enter start']);
});

test('a page that is opened again reports what was crossed meanwhile', async () => {
  const fences = await openPage();
  await fences.watch('timer', [fence('home', HOME), fence('job', JOB)]);
  await news();
  await openPage();
  expect(await news()).toEqual([]);
  closePage();
  moveTo(JOB);
  const reopened = await openPage();
  expect(await news()).toEqual(['timer exit home', 'timer enter job']);
  expect(await reopened.watched('timer')).toEqual([fence('home', HOME), fence('job', JOB)]);
});
