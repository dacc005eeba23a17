import { beforeEach, describe, expect, it } from "vitest";
import { useTestDatabase } from "../db/testing/test-database";
import { privateDataHome } from "../storage/testing/private-data-home";
import { SAMPLE_KIND } from "./samples/sample-projects";
import { sampleTags, soundFxTags } from "./tags";
import { storedTake } from "./testing/stored-takes";

const LENGTH = "Tag name must contain between 1 and 32 characters.";

it.each([
  ["Pad", "invalid_tags", "Tags must be an array."],
  [[1, 2, 3, 4, 5, 6], "invalid_tag_count", "Tags must contain between 0 and 5 entries."],
  [[1], "invalid_tag_name", "Tag name must be a string."],
  [["Pad\t"], "invalid_tag_name", "Tag name cannot contain control characters."],
  [["  "], "invalid_tag_name", LENGTH],
  [["a".repeat(33)], "invalid_tag_name", LENGTH],
  // Each of these becomes two characters in lower case.
  [["İ".repeat(17)], "invalid_tag_name", LENGTH],
  [["All  Sound FX"], "reserved_tag_name", "“All Sound FX” is reserved for the Sound FX library."],
  [
    ["Impact", "impact"],
    "duplicate_tag_name",
    "Tag names must be unique; “impact” appears more than once.",
  ],
])("refuses the names %j", (names, code, message) => {
  expect(() => soundFxTags.normalizeNames(names)).toThrow(
    expect.objectContaining({ status: 400, code, message }),
  );
});

describe("stored tags", () => {
  useTestDatabase();
  beforeEach(() => privateDataHome());

  it("are unique whatever their case, within the vocabulary of their kind", async () => {
    expect(await sampleTags.create("  Dark   Ambience ")).toMatchObject({
      name: "Dark Ambience",
      usageCount: 0,
    });
    await expect(sampleTags.create("DARK AMBIENCE")).rejects.toMatchObject({
      status: 409,
      message: "A tag named “DARK AMBIENCE” already exists.",
    });
    await sampleTags.create("🎹".repeat(32));
    await soundFxTags.create("dark ambience");
    await soundFxTags.create("All Samples");
    expect(await soundFxTags.listNames()).toEqual(["All Samples", "dark ambience"]);
  });

  it("go on a project once, five at most, and leave every project when deleted", async () => {
    const { projectId } = await storedTake(SAMPLE_KIND);
    const other = await storedTake(SAMPLE_KIND);
    const [pad, sixth] = [await sampleTags.create("Pad"), await sampleTags.create("Sixth")];
    await sampleTags.assign(other.projectId, pad.id);
    await sampleTags.assign(projectId, pad.id);
    for (const name of "abcd")
      await sampleTags.assign(projectId, (await sampleTags.create(name)).id);

    await expect(sampleTags.assign(projectId, pad.id)).rejects.toMatchObject({
      code: "tag_already_assigned",
    });
    await expect(sampleTags.assign(projectId, sixth.id)).rejects.toMatchObject({
      code: "sample_tag_limit",
      message: "A sample can have at most 5 tags.",
    });
    await expect(sampleTags.removeAssignment(projectId, sixth.id)).rejects.toMatchObject({
      code: "tag_assignment_not_found",
    });
    await expect(sampleTags.assign(pad.id, projectId)).rejects.toMatchObject({
      code: "sample_not_found",
    });

    expect((await sampleTags.list()).map(({ usageCount }) => usageCount)).toEqual([
      1, 1, 1, 1, 2, 0,
    ]);
    expect(await sampleTags.delete(pad.id)).toEqual({
      tag: { id: pad.id, name: "Pad" },
      affectedSampleCount: 2,
    });
    expect(await sampleTags.listAssignments(other.projectId)).toEqual([]);
    await expect(sampleTags.delete(pad.id)).rejects.toMatchObject({
      status: 404,
      code: "tag_not_found",
    });
  });
});
