import type { Reporter, TestModule, TestSpecification } from 'vitest/node';

/** Counts test files. */
export interface TestProgress {
  done: number;
  failed: number;
  files: number;
}

/** A Vitest reporter that sends the progress to the command that has started Vitest. */
export default class implements Reporter {
  readonly #progress: TestProgress = { done: 0, failed: 0, files: 0 };

  onTestRunStart(specifications: readonly TestSpecification[]): void {
    this.#progress.files = specifications.length;
  }

  onTestModuleEnd(module: TestModule): void {
    this.#progress.done += 1;
    this.#progress.failed += Number(!module.ok());
    process.send?.(this.#progress);
  }
}
