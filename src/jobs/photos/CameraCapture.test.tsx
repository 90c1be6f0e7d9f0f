import { act, fireEvent, render, screen } from '@testing-library/react';
import { useEffect, useImperativeHandle } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { files } from '@/platform/files';
import type { CameraHandle, CameraView } from '@/platform/camera/types';
import { CameraCapture } from './CameraCapture';

const SIZES = { back: ['4000x3000', '1920x1080'], front: ['1280x720'] };
const camera = vi.hoisted(() => ({
  permission: { granted: true, canAskAgain: true },
  take: vi.fn<CameraHandle['take']>(),
  signalReady() {},
  viewsMade: 0,
}));
vi.mock('@/platform/camera', () => ({
  cameraPermission: {
    read: async () => camera.permission,
    ask: async () => (camera.permission = { granted: true, canAskAgain: true }),
  },
  CameraView: (({ ref, facing, pictureSize, onReady }) => {
    useImperativeHandle(ref, () => ({ pictureSizes: async () => SIZES[facing], take: camera.take }), [
      facing,
    ]);
    useEffect(() => void (camera.signalReady = onReady));
    useEffect(() => void (camera.viewsMade += 1), []);
    return `${facing} ${pictureSize}`;
  }) satisfies CameraView,
}));

const onCapture = vi.fn();
const pictureOf = (bytes: number) => {
  vi.spyOn(files, 'sizeAt').mockResolvedValue(bytes);
  return { uri: 'file:///cache/photo.jpg', width: 1920, height: 1080 };
};
const shutter = () => screen.getByRole('button', { name: 'Camera' });
const isReady = () => shutter().getAttribute('aria-disabled') !== 'true';
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

async function press(name: string) {
  fireEvent.click(screen.getByRole('button', { name }));
  await wait(0);
}

async function settle() {
  await act(async () => camera.signalReady());
  await wait(399);
  expect(isReady()).toBe(false);
  await wait(1);
  expect(isReady()).toBe(true);
}

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  camera.viewsMade = 0;
  return () => void vi.useRealTimers();
});
const open = () => act(async () => void render(<CameraCapture onCapture={onCapture} onClose={() => {}} />));

test('takes a picture once the camera has settled, at a size of each side’s own', async () => {
  await open();
  await settle();
  screen.getByText('back 1920x1080');
  await press('Switch camera');
  expect(isReady()).toBe(false);
  await settle();
  screen.getByText('front 1280x720');

  camera.take.mockRejectedValueOnce(new Error('The camera is busy'));
  await press('Camera');
  expect(isReady()).toBe(true);
  const picture = pictureOf(42_000);
  camera.take.mockResolvedValueOnce(picture);
  await press('Camera');
  expect(onCapture).toHaveBeenCalledExactlyOnceWith(picture.uri);
});

test('a black picture is taken again by a fresh camera, unless the user keeps it', async () => {
  const answers = [false, true];
  const ask = vi.fn(async () => answers.shift());
  __registerDialogHost(ask);
  const picture = pictureOf(40_000);
  camera.take.mockResolvedValue(picture);
  await open();
  await settle();
  await press('Camera');
  expect(camera.viewsMade).toBe(2);
  expect(onCapture).not.toHaveBeenCalled();
  await settle();
  await press('Camera');
  expect(onCapture).toHaveBeenCalledExactlyOnceWith(picture.uri);
});

test('asks for the camera, or leads to the settings when the phone asks no more', async () => {
  camera.permission = { granted: false, canAskAgain: false };
  await open();
  screen.getByRole('button', { name: 'Open Settings' });
  camera.permission = { granted: false, canAskAgain: true };
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')));
  await press('Grant Permission');
  shutter();
});
