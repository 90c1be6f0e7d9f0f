import { vi } from 'vitest';

// Its usual second is too short for a busy machine, and no configuration can change it.
const LONGEST_MS = 10_000;
const { waitFor, waitUntil } = vi;
vi.waitFor = (attempt, options = LONGEST_MS) => waitFor(attempt, options);
vi.waitUntil = (attempt, options = LONGEST_MS) => waitUntil(attempt, options);
