#pragma once

class Node;

// Gives a toy's model warmer paint and an ink line, as the crow has one.
void apply_toy_look(Node& model);
