import { expect, it } from "vitest";
import { DownloadTransfer } from "./download-transfer";

it("averages over the last ten seconds, and over no less than one", () => {
  let now = 0;
  const transfer = new DownloadTransfer({ now: () => now });
  const rateAt = (time: number, arriving = 0) => {
    now = time;
    if (arriving) transfer.received(arriving);
    return transfer.bytesPerSecond();
  };
  expect(rateAt(500, 1_000_000)).toBe(1_000_000);
  expect(rateAt(1500, 1_000_000)).toBe(1_333_333);
  expect(rateAt(2500, 1_000_000)).toBe(1_200_000);
  expect(rateAt(11_900)).toBe(100_000);
  expect(rateAt(12_000)).toBe(0);

  transfer.received(7);
  transfer.reset();
  expect(rateAt(14_000, 500)).toBe(250);
});
