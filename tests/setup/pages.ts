import { cleanup, configure } from "@testing-library/react";
import { afterEach } from "vitest";

// The default of one second is too short for a busy machine.
configure({ asyncUtilTimeout: 15_000 });

afterEach(cleanup);
