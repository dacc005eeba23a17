// Only the helper reads or writes what is in a bank. The host decides where it lies, and that a
// save replaces it whole or not at all.

import { randomUUID } from "node:crypto";
import { type BigIntStats, chmodSync, lstatSync, readdirSync, realpathSync, rmSync } from "node:fs";
import { join } from "node:path";
import { fileIdentity, sameIdentity } from "../../shared/file-identity";
import {
  BANK_SLOTS,
  type VorelBankActionResult,
  type VorelBankList,
  type VorelBankSlot,
  type VorelBankView,
} from "../../shared/instruments/vorel-banks";
import { oneAfterAnother } from "../../shared/one-after-another";
import { isDiskFull } from "../frame/storage-errors";
import { NO_SPACE_LEFT } from "../inference/live/live-errors";
import { moveDurably } from "../storage/durable-files";
import { isOwn, isPrivate } from "../storage/file-ownership";
import { bankModelDirectory, invalidBank } from "./vorel-bank-folders";
import { invalidVorelRequest, parseVorelSessionId, VorelError } from "./vorel-errors";
import { getVorelRuntimeAdapter } from "./vorel-runtime";
import { getVorelSettings } from "./vorel-settings";

const VOREL_BANK_MAX_BYTES = 64 * 1024 * 1024;
const PARTIAL_BANK = /^\.bank-\d\.[\da-f-]{36}\.partial\.safetensors$/;
const LATEST_DATE_MS = 8.64e15;

const serializeBankMutation = oneAfterAnother();
/** A list runs beside a save, and must not sweep its file away. */
const partialsBeingSaved = new Set<string>();

export async function listVorelBanks(): Promise<VorelBankList> {
  const { modelId, folder } = await prepareSelectedModel();
  const banks = BANK_SLOTS.map((slot): VorelBankView => {
    try {
      return inspectBankFile(bankPath(folder, slot), slot).bank;
    } catch (error) {
      if (!(error instanceof VorelError)) throw error;
      return {
        slot,
        occupied: false,
        invalid: error.code === "bank_invalid",
        byteSize: null,
        updatedAt: null,
      };
    }
  });
  return { modelId, banks };
}

export async function saveVorelBank(
  session: unknown,
  slotText: unknown,
): Promise<VorelBankActionResult> {
  const sessionId = parseVorelSessionId(session);
  const slot = parseVorelBankSlot(slotText);
  return serializeBankMutation(async () => {
    const { modelId, folder } = await prepareSelectedModel();
    const target = bankPath(folder, slot);
    await withPartialBank(folder, slot, async (partial) => {
      await getVorelRuntimeAdapter().saveBank({
        sessionId,
        modelId,
        bankIndex: slot,
        destinationPath: partial,
      });
      inspectBankFile(partial, slot, { isPermitted: isOwn });
      chmodSync(partial, 0o600);
      inspectBankFile(partial, slot);
      await moveDurably(partial, target);
    });
    return { modelId, bank: inspectBankFile(target, slot).bank, action: "saved" as const };
  }).catch((error) => {
    if (!isDiskFull(error)) throw error;
    throw new VorelError(507, NO_SPACE_LEFT, "insufficient_disk_space");
  });
}

export async function loadVorelBank(
  session: unknown,
  slotText: unknown,
): Promise<VorelBankActionResult> {
  const sessionId = parseVorelSessionId(session);
  const slot = parseVorelBankSlot(slotText);
  return serializeBankMutation(async () => {
    const { modelId, folder } = await prepareSelectedModel();
    const { bank, source } = inspectBankFile(bankPath(folder, slot), slot);
    await getVorelRuntimeAdapter().loadBank({ sessionId, modelId, bankIndex: slot, source });
    return { modelId, bank, action: "loaded" };
  });
}

function parseVorelBankSlot(value: unknown): VorelBankSlot {
  const slot = BANK_SLOTS.find((candidate) => String(candidate) === value);
  if (slot === undefined) throw invalidVorelRequest("bank slot must be 0, 1, or 2");
  return slot;
}

async function prepareSelectedModel() {
  const { selectedModelId: modelId } = await getVorelSettings();
  const folder = bankModelDirectory(modelId);
  // A helper may finish a save after the host has given up on it, or has been killed.
  for (const name of readdirSync(folder).filter((entry) => PARTIAL_BANK.test(entry))) {
    if (!partialsBeingSaved.has(join(folder, name))) removePartial(join(folder, name));
  }
  return { modelId, folder };
}

async function withPartialBank(
  folder: string,
  slot: VorelBankSlot,
  save: (partial: string) => Promise<void>,
) {
  const partial = join(folder, `.bank-${slot + 1}.${randomUUID()}.partial.safetensors`);
  partialsBeingSaved.add(partial);
  try {
    await save(partial);
  } catch (error) {
    try {
      removePartial(partial);
    } catch (cleanupError) {
      throw new AggregateError([error, cleanupError], "Vorel bank save and cleanup failed");
    }
    throw error;
  } finally {
    partialsBeingSaved.delete(partial);
  }
}

function removePartial(path: string) {
  const stats = lstatSync(path, { throwIfNoEntry: false });
  if (stats?.isFile() || stats?.isSymbolicLink()) rmSync(path, { force: true });
}

function bankPath(folder: string, slot: VorelBankSlot) {
  return join(folder, `bank-${slot + 1}.safetensors`);
}

function inspectBankFile(path: string, slot: VorelBankSlot, { isPermitted = isPrivate } = {}) {
  const name = `Vorel Bank ${slot + 1}`;
  const isSound = (stats: BigIntStats) =>
    stats.isFile() &&
    isPermitted(stats) &&
    stats.nlink === 1n &&
    stats.size >= 1 &&
    stats.size <= VOREL_BANK_MAX_BYTES;

  const stats = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  if (!stats) throw new VorelError(404, `${name} is empty`, "bank_empty");
  if (!isSound(stats)) throw invalidBank(`${name} is not a valid bounded state file`);
  const modifiedMs = Number(stats.mtimeNs / 1_000_000n);
  if (Math.abs(modifiedMs) > LATEST_DATE_MS) throw invalidBank(`${name} metadata is out of range`);
  if (realpathSync.native(path) !== path) throw invalidBank(`${name} must not be a symbolic link`);

  const identity = fileIdentity(stats);
  const again = lstatSync(path, { bigint: true });
  if (
    !isSound(again) ||
    again.mode !== stats.mode ||
    !sameIdentity(fileIdentity(again), identity)
  ) {
    throw invalidBank(`${name} changed while it was inspected`);
  }
  const bank: VorelBankView = {
    slot,
    occupied: true,
    invalid: false,
    byteSize: Number(stats.size),
    updatedAt: new Date(modifiedMs).toISOString(),
  };
  return { bank, source: { absolutePath: path, identity } };
}
