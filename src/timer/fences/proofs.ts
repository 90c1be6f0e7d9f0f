import { isRecord } from '@/core/json';
import { readCopy } from '@/core/offline/readCopy';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { LAST_PROOF_KEY } from '../eventQueue';
import { AUTOTIMER_RULES, instantOf } from '@/jobs/times/timerRules';
import type { DepartureProof } from './departure';

// The departures that were proven last, by job. If the worker is back within minutes, the proof was wrong.

export interface LastProof {
  at: string;
  how: DepartureProof['how'];
  /** Whether the proof could stop a timer. */
  acted: boolean;
}

export const rememberProof = (jobId: string, proof: LastProof): Promise<void> =>
  changeProofs(proof.at, (proofs) => void proofs.set(jobId, proof));

/** Returns the proof that the worker had just left the job, if there is one, and removes it. */
export const takeProof = (jobId: string, at: string): Promise<LastProof | undefined> =>
  changeProofs(at, (proofs) => {
    const proof = proofs.get(jobId);
    proofs.delete(jobId);
    return proof;
  });

const changeProofs = <Answer>(
  at: string,
  change: (proofs: Map<string, LastProof>) => Answer,
): Promise<Answer> =>
  exclusively(LAST_PROOF_KEY, async () => {
    const stored = await readCopy(LAST_PROOF_KEY);
    const entries = Object.entries(isRecord(stored) ? stored : {}) as [string, LastProof | null][];
    const isRecent = (proof: LastProof | null): proof is LastProof =>
      instantOf(at) - instantOf(proof?.at) < AUTOTIMER_RULES.rejoinWindowMs;
    const proofs = new Map(entries.flatMap(([jobId, proof]) => (isRecent(proof) ? [[jobId, proof]] : [])));
    const answer = change(proofs);
    await storage.set(LAST_PROOF_KEY, JSON.stringify(Object.fromEntries(proofs)));
    return answer;
  });
