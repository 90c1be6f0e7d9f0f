import { files } from '@/platform/files';

// The debug log: a folder of files with one JSON object a line. Written files never change. The oldest are deleted when
// the folder grows too large.

const FOLDER = 'documents/logs';
const WRITE_AFTER_MS = 2000;
const DAY_MS = 86_400_000;
const LARGEST = 5 * 1024 * 1024;
const TRIMMED = 4 * 1024 * 1024;
const FEWEST_TRIMMED = 10;

const pathOf = (name: string) => `${FOLDER}/${name}` as const;

let pending: string[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;
let writing = Promise.resolve();

/** How many bytes can be written before the folder is measured again, which takes long. */
let room = 0;

export const DebugLogStore = {
  append(entry: object): void {
    pending.push(`${JSON.stringify(entry)}\n`);
    timer ??= setTimeout(() => void DebugLogStore.flush(), WRITE_AFTER_MS);
  },

  /** Writes the pending records. Resolves when they are on the device, or lost. */
  flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    if (pending.length) {
      const text = pending.join('');
      pending = [];
      writing = writing.then(() => write(text));
    }
    return writing;
  },

  /** The records of the last days, or all, oldest first. */
  async getAll(days?: number): Promise<string> {
    try {
      await DebugLogStore.flush();
      const since = days === undefined ? 0 : Date.now() - days * DAY_MS;
      const names = (await files.list(FOLDER)).sort().filter((name) => writtenAt(name) >= since);
      const texts = await Promise.all(names.map((name) => files.read(pathOf(name)).catch(() => '')));
      return texts.join('');
    } catch (error) {
      console.error('Get all logs failed', error);
      return '';
    }
  },
};

/** A file without a time in its name counts as new. */
const writtenAt = (name: string) => Number(/^log_(\d+)_/.exec(name)?.[1] ?? Infinity);

async function write(text: string): Promise<void> {
  try {
    const path = pathOf(`log_${Date.now()}_${Math.floor(Math.random() * 1000)}.jsonl`);
    await files.write(path, text);
    room -= await files.size(path);
    if (room < 0) void trim();
  } catch (error) {
    console.error('Log flush failed', error);
  }
}

async function trim(): Promise<void> {
  try {
    const names = (await files.list(FOLDER)).sort();
    let held = await files.size(FOLDER);
    if (names.length >= FEWEST_TRIMMED && held > LARGEST) {
      for (const name of names) {
        if (held <= TRIMMED) break;
        held -= await files.size(pathOf(name));
        await files.remove(pathOf(name));
      }
    }
    room = LARGEST - held;
  } catch (error) {
    console.error('Log cleanup failed', error);
  }
}
