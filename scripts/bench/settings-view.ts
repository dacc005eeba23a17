/*
 * Times the count of stored bytes and the storage inventory against a bare walk over the same
 * 20,000 files, then watches the event loop during one more count.
 */
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as delay } from "node:timers/promises";
import { inventory } from "../../main/storage/relocation/storage-inventory";
import { measureStoredBytes } from "../../main/storage/stored-bytes";
import { bareWalk, withLibrary } from "./support/large-library";
import { compare, printRatio } from "./support/measure";

await withLibrary({ fileCount: 20_000, fileBytes: 100 }, async (root) => {
  const measure = () => measureStoredBytes(root, "Measuring library storage");
  const times = await compare({
    bare: () => bareWalk(root),
    measure,
    inventory: () => inventory(root, "library"),
  });
  printRatio("Stored bytes of 20,000 files", times.measure, times.bare, 1.5);
  printRatio("Inventory of 20,000 files", times.inventory, times.bare, 3);

  const waits = monitorEventLoopDelay({ resolution: 1 });
  waits.enable();
  // Gives the monitor's timer time to start ticking before the count can hold up the loop.
  await delay(10);
  await measure();
  printRatio("The longest turn of the event loop while counting", waits.max / 1e6, 50, 1);
});
