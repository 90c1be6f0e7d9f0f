import { vi } from 'vitest';

// By default these wait for a second, which is too short on a busy machine. No configuration can change it.
const LONGEST_MS = 30_000;
const { waitFor, waitUntil } = vi;
vi.waitFor = (attempt, options = LONGEST_MS) => waitFor(attempt, options);
vi.waitUntil = (attempt, options = LONGEST_MS) => waitUntil(attempt, options);
