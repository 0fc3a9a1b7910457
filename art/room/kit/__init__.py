"""The shapes and paints that every piece of the room is made with.

All coordinates are the game's: x right, y up, z toward the player, metres.

A `Piece` is one thing. It holds named nodes; every shape added after `piece.node('Lid')` lands in
that node. A material is named by a string: `'honey/wood'` is the palette colour honey with the
painted wood; a name registered with `paint('Desk', ...)` is one that the game looks up.

Colour has three layers that multiply: material colour, a small tiling paint, and paint at the
corners, which holds what a brush would do: worn light edges, darker feet, a little drift of hue.
"""
import math

import numpy as np

from .colour import *
from .noise import *
from .picture import *
from .paint import *
from .shapes import *
from .letters import *
from .piece import *
